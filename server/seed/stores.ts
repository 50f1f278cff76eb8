/*
 * Creates merchants at real places of the map and gives them reviews. `findSites` picks places
 * whose names end in a known way, and that ending then decides type, pictures and description. The
 * position of a merchant in the combined list, `at`, drives the rest: owner, opening hours, phone
 * number, age and reviews. Because Hangzhou comes first in that list, the special cases for the
 * first merchants are all there. One video is stored up front and shared by the reviews that show
 * a film.
 */
import type { City } from '../map/cities'
import type { Position } from '../map/grid'
import type { SceneName } from '../pictures/scenes'
import type { StoredMedia } from '../world/stores'
import { copyFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import gcoord from 'gcoord'
import { STORE_NATURE, STORE_STATE } from '@/wire/merchants'
import { now } from '../clock'
import { filesFolder, storeOrReplaceFile } from '../files/store'
import { CITIES, districtAt, findNearestCity } from '../map/cities'
import { placesNear } from '../map/places'
import { createScenePictureName } from '../pictures/defaultPicture'
import { createMerchantPictureName } from '../pictures/merchants'
import { STORE_TYPES, storeReviews, stores } from '../world/stores'

const DAY = 24 * 3_600_000

/** Where the `/dev` panel puts a phone that it moves to Hangzhou, converted to the coordinates of Chinese maps */
const [longitude, latitude] = gcoord.transform([120.1505, 30.2741], gcoord.WGS84, gcoord.GCJ02)
const HANGZHOU: Position = { latitude, longitude }
/** Number of seeded merchants near the centre of Hangzhou; the others are in the cities listed in `ELSEWHERE`. */
const NEARBY_COUNT = 34
/**
 * The counts add up to 26, which makes 60 merchants together with those nearby. Each name has to
 * match an entry of `CITIES` exactly, because the lookup doesn't handle a missing city.
 */
const ELSEWHERE: [city: string, count: number][] = [['北京市', 7], ['成都市', 4], ['西安市', 4], ['武汉市', 4], ['广州市', 2], ['深圳市', 1], ['厦门市', 2], ['福州市', 2]]

/** The type, pictures and description of a merchant, by the ending of its name */
const KINDS: [ending: string, type: number, scenes: SceneName[], introduce: string][] = [
  ['咖啡', 1, ['coffee', 'plant'], '每天清晨现烘的豆子，手冲与意式都有。靠窗的位置可以坐一整个下午，插座和无线网络免费使用，欢迎带着宠物来坐坐。'],
  ['小馆', 0, ['noodles', 'fruit'], '家常口味的小馆子，食材当天从菜场买来，少油少盐。招牌是砂锅和时令小炒，十个人以内的聚餐请提前一天打电话预订。'],
  ['面馆', 0, ['noodles'], '一碗面三十年。骨汤每天熬足八个小时，面条现擀现煮，浇头有二十多种可以选，加面不加钱，早上六点半就有热汤。'],
  ['火锅', 0, ['fruit', 'noodles'], '牛油锅底和清汤锅底都由自家厨房熬制，肉类当天切片。四人以上可以点套餐，雨天到店的客人送一份现炸酥肉。'],
  ['便利店', 2, ['fruit', 'bag'], '街坊们的便利店，从早餐的包子豆浆到深夜的关东煮都有。可以代收快递，也可以打电话让我们把东西送到楼下。'],
  ['超市', 2, ['fruit', 'bag'], '生鲜每天两次到货，粮油日用品一应俱全。三公里以内满三十九元免费送货，会员日全场九五折，退换不问理由。'],
  ['书店', 3, ['books', 'lamp'], '不大的独立书店，选书的人都住在附近。每个周末下午有读书会，楼上的长桌可以自习，茶水自取，请轻声说话。'],
  ['药房', 4, ['plant'], '执业药师全天在店，可以免费量血压、测血糖。常备药与家用医疗器械齐全，老人和孕妇用药请先咨询柜台的药师。'],
  ['酒店', 5, ['lamp', 'city'], '房间朝南，安静明亮，步行五分钟到地铁站。前台二十四小时有人，行李可以免费寄存，早餐从六点半供应到十点。'],
  ['健身', 6, ['shoes'], '器械区、瑜伽教室和淋浴间都重新装修过。第一次来可以免费体验一次并做体能测试，私教课随时可以退，不推销。'],
]

const REVIEWS: [score: number, text: string][] = [
  [5, '老板人很好，东西实在，已经来了好几次，下次带朋友一起。'],
  [5, ''],
  [4, '环境安静，就是周末人有点多，建议早点去。'],
  [5, '离家近，价格公道，服务也热情。'],
  [3, '味道还可以，等的时间稍微长了一点。'],
  [4, '干净整洁，细节做得不错，值得推荐给附近的邻居。'],
  [5, '第一次来就喜欢上了，灯光很舒服，拍照也好看。'],
]

const FILM = 'sea.mp4'
function storeSampleVideo(): StoredMedia {
  // Works on a copy in the files folder, so that the sample next to the code isn't the file handed
  // over for storing. The copy has to exist before its size is read.
  const path = join(filesFolder(), 'arriving-review')
  copyFileSync(new URL(`videos/${FILM}`, import.meta.url), path)
  storeOrReplaceFile({ path, type: 'video/mp4', size: statSync(path).size }, 'evaluate', FILM, { id: 4 })
  return { video: FILM, videoImage: createScenePictureName('sea', 31) }
}

/** Adds a merchant's reviews: more than one page for the first merchant and none for the second, to try out both. */
function seedStoreReviews(storeId: number, at: number, scenes: SceneName[], film: StoredMedia): void {
  // Other merchants get 1 to 7 reviews: number 2 gets 1 + 10 % 7 = 4.
  const count = at === 0 ? 26 : at === 1 ? 0 : 1 + at * 5 % 7
  // Counts down because a higher number means an older review, so records are added from oldest to
  // newest. The first merchant's 26 reviews reach back 52 days, well within the 90 days since it
  // was created.
  for (let review = count; review > 0; review--) {
    const [score, content] = REVIEWS[(at + review * 3) % REVIEWS.length]
    const pictures = scenes.map((scene, place): StoredMedia => ({ image: createScenePictureName(scene, at * 10 + review + place) }))
    // Media repeat in a cycle of five: nothing, pictures, nothing, the film, pictures with the
    // film. One review in six is anonymous. Authors are users 1 to 40, who have to be seeded
    // already.
    storeReviews.add({
      storeId,
      uid: 1 + (at * 7 + review * 5) % 40,
      content,
      score,
      media: [[], pictures, [], [film], [...pictures, film]][(at + review) % 5],
      anonymous: (at + review) % 6 === 0,
      createTime: now() - review * DAY * 2 - at * 3_600_000,
    })
  }
}

interface MerchantSite extends Position {
  name: string
  address: string
}

/** Finds `count` shops on the map, searching from the middle outwards. */
function findSites(middle: Position, count: number, reach_km: number): MerchantSite[] {
  // Keyed by name, so that a chain with several branches of the same name appears once per search.
  // The map keeps the order in which sites were found.
  const taken = new Map<string, MerchantSite>()
  // Ends only when enough sites are found, so the area must hold at least `count` differently
  // named places with an ending from `KINDS`. A turn that finds nothing new just moves on.
  for (let turn = 0; taken.size < count; turn++) {
    // Walks a spiral: 2.4 radians is close to the golden angle, and the square root spreads the
    // points evenly over the area. A degree of latitude is about 111 km. Turn 0 is the middle
    // itself; for 34 sites within 3.4 km, turn 34 is about 2.7 km out, and turns after 54 go
    // beyond the reach.
    const [angle, away] = [turn * 2.4, reach_km / 111 * Math.sqrt(turn / count / 1.6)]
    // Degrees of longitude get shorter away from the equator, so the step is divided by the cosine
    // of the latitude, which makes it about 1.15 times as long at 30°.
    const around = { latitude: middle.latitude + away * Math.sin(angle), longitude: middle.longitude + away * Math.cos(angle) / Math.cos(middle.latitude * Math.PI / 180) }
    const shop = placesNear(around).find(({ name }) => !taken.has(name) && KINDS.some(([ending]) => name.endsWith(ending)))
    if (shop)
      taken.set(shop.name, shop)
  }
  return [...taken.values()]
}

export function seedMerchantsAndReviews(): void {
  const film = storeSampleVideo()
  const cityOf = (name: string) => CITIES.find(city => city.name === name) as City
  const spots = [...findSites(HANGZHOU, NEARBY_COUNT, 3.4), ...ELSEWHERE.flatMap(([name, count]) => findSites(cityOf(name), count, 4))]
  for (const [at, { name: storeName, address, ...place }] of spots.entries()) {
    const city = findNearestCity(place)!
    // Always finds a kind, because `findSites` accepts only names with one of these endings.
    const [, type, scenes, introduce] = KINDS.find(([ending]) => storeName.endsWith(ending))!
    // The first merchant is exactly at the position of the phone, to try out a distance of 0.
    const { latitude: lat, longitude: lng } = at === 0 ? HANGZHOU : place
    // User 1 owns the first merchant and user 4 the fourth; the others have owner 0. `storeType`
    // counts from 1 while `STORE_TYPES` counts from 0, so type 1 is saved as 2 with the name at
    // index 1.
    const { id } = stores.add({
      uid: at === 0 ? 1 : at === 3 ? 4 : 0,
      storeName,
      storeNature: STORE_NATURE.person,
      storeType: type + 1,
      storeTypeName: STORE_TYPES[type],
      openHoursStart: storeName.endsWith('面馆') ? '06:30' : '08:00',
      openHoursEnd: ['20:00', '22:00', '21:30'][at % 3],
      storePhone: `0571${88_000_000 + at * 137}`,
      pname: city.province,
      cityname: city.name,
      adname: districtAt(city, place),
      detailAddress: address,
      lng,
      lat,
      introduce,
      avatarImg: `merchants/${createMerchantPictureName('head', type, at)}`,
      cardImgFront: '',
      cardImgReverse: '',
      businessLicense: '',
      photoAlbumList: [createMerchantPictureName('front', type, at), createMerchantPictureName('inside', type, at), ...[0, 1, 2, 3].map(turn => createScenePictureName(scenes[turn % scenes.length], at * 4 + turn))].map(one => `merchants/${one}`),
      state: STORE_STATE.joined,
      auditIdea: '',
      createTime: now() - (90 - at) * DAY,
    })
    seedStoreReviews(id, at, scenes, film)
  }
}
