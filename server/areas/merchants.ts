/*
 * Serves the merchant directory: searching, map markers, details, reviews, banners and the owner's
 * applications. Routes for a single merchant go through `getVisibleStore`, which decides whether
 * the user may see it, while the public lists start from `approvedStores`. Merchants leave through
 * `toStoreRecord`, which strips the private fields; `toStoreApplication` builds on it and puts
 * some of them back for the owner. Ratings are calculated from the store id at each request, both
 * for sorting and for display.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Position } from '../map/grid'
import type { Store } from '../world/stores'
import type { Banner, EvaluatePage, StoreApplication, StoreCode, StoreGroup, StoreMap, StorePage, StoreRecord, StoreType } from '@/wire/merchants'
import { BANNER_TYPE, STORE_STATE } from '@/wire/merchants'
import { originOf, publicFileUrl, signedFileUrl } from '../files/urls'
import { metresBetween } from '../map/grid'
import { closeStoreOrRequestReopening, saveMerchantApplication } from '../merchants/applications'
import { addReview, toStoreEvaluate } from '../merchants/reviews'
import { Refusal } from '../refusal'
import { approvedStores, calculateStoreRating, STORE_TYPES, storeReviewsOf, stores, storesOf } from '../world/stores'

const PAGE_SIZE = 20

/** Returns the phone's position; undefined if the app hasn't sent it. */
function positionOf({ fields }: SignedInRequest): Position | undefined {
  // Both coordinates are needed; one alone counts as no position.
  return fields.has('lat') && fields.has('lng') ? { latitude: fields.number('lat'), longitude: fields.number('lng') } : undefined
}

function distanceTo({ lat: latitude, lng: longitude }: Readonly<Store>, at?: Position): number | undefined {
  // Kilometres, rounded to the metre: 1234.4 m becomes 1.234. Without a position the distance
  // stays undefined.
  return at && Math.round(metresBetween({ latitude, longitude }, at)) / 1000
}

/**
 * `named` has the form "first/second", and its two parts become the last two arguments of
 * `signedFileUrl`. The cast doesn't check this, so a name must contain exactly one slash. An empty
 * name is returned unchanged, without a URL.
 */
const pictureUrl = (request: SignedInRequest, named: string) => named && signedFileUrl(request, ...named.split('/') as [string, string])

/** Returns what everybody may see of a merchant. */
function toStoreRecord(store: Readonly<Store>, request: SignedInRequest, at?: Position): StoreRecord {
  // Takes out what the public may not see and sends the rest. A field added to `Store` therefore
  // becomes public unless it is named here.
  const { uid, createTime, state, auditIdea, cardImgFront, cardImgReverse, businessLicense, ...publicFields } = store
  return {
    ...publicFields,
    avatarImg: pictureUrl(request, publicFields.avatarImg),
    photoAlbumList: publicFields.photoAlbumList.map(one => pictureUrl(request, one)),
    score: calculateStoreRating(store.id),
    distance: distanceTo(store, at),
  }
}

/** Returns what the owner sees of a merchant: also its documents, and the state of the application. */
function toStoreApplication(store: Readonly<Store>, request: SignedInRequest): StoreApplication {
  // The record below is built without a position, so an application has no distance.
  const { state, auditIdea, cardImgFront, cardImgReverse, businessLicense } = store
  return {
    ...toStoreRecord(store, request),
    state,
    auditIdea,
    cardImgFront: pictureUrl(request, cardImgFront),
    cardImgReverse: pictureUrl(request, cardImgReverse),
    businessLicense: pictureUrl(request, businessLicense),
  }
}

/** Returns the merchant that the request names. Throws if it isn't approved or has closed, except for its owner. */
function getVisibleStore(request: SignedInRequest): Readonly<Store> {
  const store = stores.get(request.fields.number('storeId'))
  // A missing merchant and a hidden one get the same answer. The owner passes in any state, so
  // callers that need an approved merchant must check `state` themselves, as the route for adding
  // a review does.
  if (!store || (store.state !== STORE_STATE.joined && store.uid !== request.actor.id))
    throw new Refusal('该商户已下架')
  return store
}

/**
 * Distance and score are worked out once for each merchant before sorting, so that the comparators
 * don't repeat the work for every pair.
 */
type Ranked = [store: Readonly<Store>, km: number, score: number]
/** Ways to sort merchants: by distance, by distance and rating, or by rating (then by number of reviews) */
const COMPARATORS: ((one: Ranked, other: Ranked) => number)[] = [
  ([, one], [, other]) => one - other,
  ([, near, good], [, otherNear, otherGood]) => (otherGood - otherNear / 10) - (good - near / 10),
  ([one, , good], [other, , otherGood]) => otherGood - good || storeReviewsOf(other.id).length - storeReviewsOf(one.id).length,
]

function findNearbyStores(request: SignedInRequest): StorePage {
  const { fields } = request
  const [at, type, name] = [positionOf(request), fields.number('typeSearch', 0), fields.text('storeName', '').trim()]
  // Type 0 stands for all types, and a blank name matches every merchant.
  const matches = approvedStores().filter(store => (!type || store.storeType === type) && store.storeName.includes(name))
  // Without a position every distance is 0. Sorting by distance then keeps the existing order, and
  // the mixed order depends on the rating alone.
  const ranked = matches.map((store): Ranked => [store, distanceTo(store, at) ?? 0, Number(calculateStoreRating(store.id))])
  // An unknown number falls back to sorting by distance. In the mixed order, 10 km cost one point
  // of rating: 4.5 at 10 km counts as 3.5 and comes after 4.0 at 2 km, which counts as 3.8.
  ranked.sort(COMPARATORS[fields.number('synthesisSearch', 0)] ?? COMPARATORS[0])
  // Pages start at 1 here, and lower numbers give the first page: page 3 starts at index 40. The
  // reviews below count their pages from 0.
  const from = (Math.max(1, fields.number('currentPage', 1)) - 1) * PAGE_SIZE
  return { totalElements: matches.length, storeVo: ranked.slice(from, from + PAGE_SIZE).map(([store]) => toStoreRecord(store, request, at)) }
}

/** Combines the merchants of each area, such as a city or province, into one marker on the map at their centre. */
function groupByArea(all: readonly Readonly<Store>[], nameOf: (store: Readonly<Store>) => string): StoreGroup[] {
  const groups = new Map<string, Readonly<Store>[]>()
  for (const store of all)
    groups.set(nameOf(store), [...groups.get(nameOf(store)) ?? [], store])
  // Plain average of the coordinates: latitudes 30 and 32 give 31. A group is created together
  // with its first merchant, so `places.length` is never 0.
  const middle = (places: number[]) => places.reduce((sum, place) => sum + place, 0) / places.length
  return [...groups.values()].map(group => ({ lat: middle(group.map(({ lat }) => lat)), lng: middle(group.map(({ lng }) => lng)), storeCount: group.length }))
}

function banners(request: SignedInRequest): Banner[] {
  // Sorts a copy, so that the array from `approvedStores` keeps its order. Without any approved
  // merchant `best` is undefined, and the first banner is left out.
  const best = [...approvedStores()].sort((one, other) => Number(calculateStoreRating(other.id)) - Number(calculateStoreRating(one.id))).at(0)
  const drawing = (name: string) => publicFileUrl(request, 'merchants', name)
  return [
    ...best ? [{ bannerImgUrlPath: drawing('banner-0.png'), skipUrl: '/pages/merchant/offline_merchant_details', type: BANNER_TYPE.appPage, content: JSON.stringify({ id: best.id }) }] : [],
    { bannerImgUrlPath: drawing('banner-1.png'), skipUrl: `${originOf(request)}/site/news`, type: BANNER_TYPE.website, content: '' },
    { bannerImgUrlPath: drawing('banner-2.png'), skipUrl: '/pages/merchant/record', type: BANNER_TYPE.appPage, content: '' },
  ]
}

export function merchantsRoutes(route: Routes) {
  route.post('/store/storeNearby', findNearbyStores)
  route.get('/store/getStoreInfo', (request): StoreRecord | StoreApplication => {
    const store = getVisibleStore(request)
    return store.uid === request.actor.id ? toStoreApplication(store, request) : toStoreRecord(store, request)
  })
  route.get('/kvt/getKvtStoreQc', (request): StoreCode => {
    const { id, uid, storeName } = getVisibleStore(request)
    // `getVisibleStore` lets everybody see an approved merchant, so ownership needs its own check.
    // The owner gets the code even while the merchant isn't approved.
    if (uid !== request.actor.id)
      throw new Refusal('只有商户本人可以获取')
    return { storeName, qrUrl: `${originOf(request)}/#/pages/merchant/offline_merchant_details?id=${id}` }
  })
  route.post('/store/storeCityList', (request): StoreMap => {
    // City names are joined with their province, so that cities of the same name in two provinces
    // get separate markers.
    const [joined, at] = [approvedStores(), positionOf(request)]
    return {
      storeList: joined.map(store => toStoreRecord(store, request, at)),
      cityNameList: groupByArea(joined, ({ pname, cityname }) => `${pname} ${cityname}`),
      provinceNameList: groupByArea(joined, ({ pname }) => pname),
    }
  })
  route.post('/store/storeEnter', saveMerchantApplication)
  route.get('/store/enterList', (request): StoreApplication[] => storesOf(request.actor.id).sort((one, other) => other.id - one.id).map(store => toStoreApplication(store, request)))
  route.post('/store/updateState', closeStoreOrRequestReopening)
  // Ids start at 1, because `findNearbyStores` takes 0 to mean all types.
  route.get('/storeType/list', (): StoreType[] => STORE_TYPES.map((name, at) => ({ id: at + 1, name })))
  route.get('/banner/list', (request): Banner[] => request.fields.number('type', 0) === 0 ? banners(request) : [])

  route.get('/storeEvaluate/list', (request): EvaluatePage => {
    // Latest first; reviews from the same time are ordered by id, so that their order stays the
    // same from page to page.
    const reviews = storeReviewsOf(getVisibleStore(request).id).sort((one, other) => other.createTime - one.createTime || other.id - one.id)
    const from = Math.max(0, request.fields.number('currentPage', 0)) * PAGE_SIZE
    return { totalElements: reviews.length, content: reviews.slice(from, from + PAGE_SIZE).map(one => toStoreEvaluate(one, request)) }
  })
  route.once.post('/storeEvaluate/addEvaluate', (request) => {
    const { id, state } = getVisibleStore(request)
    // The owner also gets past `getVisibleStore` when the merchant is closed, so the state is
    // checked again before a review is added.
    if (state !== STORE_STATE.joined)
      throw new Refusal('该商户已下架')
    addReview(request, id)
  })
}
