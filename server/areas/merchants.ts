import type { Call, Routes } from '../kernel'
import type { Position } from '../map/plan'
import type { Store } from '../world/stores'
import type { Banner, EvaluatePage, StoreApplication, StoreCode, StoreGroup, StoreMap, StorePage, StoreRecord, StoreType } from '@/wire/merchants'
import { STORE_STATE } from '@/wire/merchants'
import { addressOf, openAddressOf, originOf } from '../files/addresses'
import { metresBetween } from '../map/plan'
import { enter, moveOn } from '../merchants/joining'
import { review, shownReview } from '../merchants/reviews'
import { Refusal } from '../refusal'
import { joinedStores, reviewsOf, scoreOf, STORE_TYPES, stores, storesOf } from '../world/stores'

const PAGE = 20

/** Where the phone that asks is; it needn't tell. */
function positionOf({ fields }: Call): Position | undefined {
  return fields.has('lat') && fields.has('lng') ? { latitude: fields.number('lat'), longitude: fields.number('lng') } : undefined
}

function distanceTo({ lat: latitude, lng: longitude }: Readonly<Store>, at?: Position): number | undefined {
  return at && Math.round(metresBetween({ latitude, longitude }, at)) / 1000
}

const picture = (call: Call, named: string) => named && openAddressOf(call, ...named.split('/') as [string, string])

/** What everybody may know of a merchant */
function shown(store: Readonly<Store>, call: Call, at?: Position): StoreRecord {
  const { uid, createTime, state, auditIdea, cardImgFront, cardImgReverse, businessLicense, ...open } = store
  return {
    ...open,
    avatarImg: picture(call, open.avatarImg),
    photoAlbumList: open.photoAlbumList.map(one => picture(call, one)),
    score: scoreOf(store.id),
    distance: distanceTo(store, at),
  }
}

/** What its owner knows beside */
function owned(store: Readonly<Store>, call: Call): StoreApplication {
  const { state, auditIdea, cardImgFront, cardImgReverse, businessLicense } = store
  return {
    ...shown(store, call),
    state,
    auditIdea,
    cardImgFront: picture(call, cardImgFront),
    cardImgReverse: picture(call, cardImgReverse),
    businessLicense: picture(call, businessLicense),
  }
}

/** A merchant that has left is gone for everybody but its owner. */
function found(call: Call): Readonly<Store> {
  const store = stores.get(call.fields.number('storeId'))
  if (!store || (store.state !== STORE_STATE.joined && store.uid !== call.actor.id))
    throw new Refusal('该商户已下架')
  return store
}

type Ranked = [store: Readonly<Store>, km: number, score: number]
/** Nearest first; near and good; best first, and of equals the one that more people have rated */
const ORDERS: ((one: Ranked, other: Ranked) => number)[] = [
  ([, one], [, other]) => one - other,
  ([, near, good], [, otherNear, otherGood]) => (otherGood - otherNear / 10) - (good - near / 10),
  ([one, , good], [other, , otherGood]) => otherGood - good || reviewsOf(other.id).length - reviewsOf(one.id).length,
]

function nearby(call: Call): StorePage {
  const { fields } = call
  const [at, type, name] = [positionOf(call), fields.number('typeSearch', 0), fields.text('storeName', '').trim()]
  const matches = joinedStores().filter(store => (!type || store.storeType === type) && store.storeName.includes(name))
  const ranked = matches.map((store): Ranked => [store, distanceTo(store, at) ?? 0, Number(scoreOf(store.id))])
  ranked.sort(ORDERS[fields.number('synthesisSearch', 0)] ?? ORDERS[0])
  const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * PAGE
  return { totalElements: matches.length, storeVo: ranked.slice(from, from + PAGE).map(([store]) => shown(store, call, at)) }
}

/** One place for all merchants of a city or a province, in their midst */
function grouped(all: readonly Readonly<Store>[], nameOf: (store: Readonly<Store>) => string): StoreGroup[] {
  const groups = new Map<string, Readonly<Store>[]>()
  for (const store of all)
    groups.set(nameOf(store), [...groups.get(nameOf(store)) ?? [], store])
  const middle = (places: number[]) => places.reduce((sum, place) => sum + place, 0) / places.length
  return [...groups.values()].map(group => ({ lat: middle(group.map(({ lat }) => lat)), lng: middle(group.map(({ lng }) => lng)), storeCount: group.length }))
}

function banners(call: Call): Banner[] {
  const best = [...joinedStores()].sort((one, other) => Number(scoreOf(other.id)) - Number(scoreOf(one.id))).at(0)
  const drawing = (name: string) => addressOf(call, 'merchants', name)
  return [
    ...best ? [{ bannerImgUrlPath: drawing('banner-0.png'), skipUrl: '/pages/merchant/offline_merchant_details', type: 0, content: JSON.stringify({ id: best.id }) }] : [],
    { bannerImgUrlPath: drawing('banner-1.png'), skipUrl: `${originOf(call)}/site/news`, type: 1, content: '' },
    { bannerImgUrlPath: drawing('banner-2.png'), skipUrl: '/pages/merchant/record', type: 0, content: '' },
  ]
}

export function merchants(route: Routes) {
  route.post('/store/storeNearby', nearby)
  route.get('/store/getStoreInfo', (call): StoreRecord | StoreApplication => {
    const store = found(call)
    return store.uid === call.actor.id ? owned(store, call) : shown(store, call)
  })
  route.get('/kvt/getKvtStoreQc', (call): StoreCode => {
    const { id, uid, storeName } = found(call)
    if (uid !== call.actor.id)
      throw new Refusal('只有商户本人可以获取')
    return { storeName, qrUrl: `${originOf(call)}/#/pages/merchant/offline_merchant_details?id=${id}` }
  })
  route.post('/store/storeCityList', (call): StoreMap => {
    const [joined, at] = [joinedStores(), positionOf(call)]
    return {
      storeList: joined.map(store => shown(store, call, at)),
      cityNameList: grouped(joined, ({ pname, cityname }) => `${pname} ${cityname}`),
      provinceNameList: grouped(joined, ({ pname }) => pname),
    }
  })
  route.post('/store/storeEnter', enter)
  route.get('/store/enterList', (call): StoreApplication[] => storesOf(call.actor.id).sort((one, other) => other.id - one.id).map(store => owned(store, call)))
  route.post('/store/updateState', moveOn)
  route.get('/storeType/list', (): StoreType[] => STORE_TYPES.map((name, at) => ({ id: at + 1, name })))
  route.get('/banner/list', (call): Banner[] => call.fields.number('type', 0) === 0 ? banners(call) : [])

  route.get('/storeEvaluate/list', (call): EvaluatePage => {
    const reviews = reviewsOf(found(call).id).sort((one, other) => other.createTime - one.createTime || other.id - one.id)
    const from = Math.max(0, call.fields.number('currentPage', 0)) * PAGE
    return { totalElements: reviews.length, content: reviews.slice(from, from + PAGE).map(one => shownReview(one, call)) }
  })
  route.once.post('/storeEvaluate/addEvaluate', (call) => {
    const { id, state } = found(call)
    if (state !== STORE_STATE.joined)
      throw new Refusal('该商户已下架')
    review(call, id)
  })
}
