import type { Infer } from '@/common/schema'
import { flag, id, key, list, longText, name, number, oneOfOrDefault, optional, record, text } from '@/common/schema'

/** The states of a merchant: waiting for approval, approved, refused, or closed by its owner */
export const STORE_STATE = { waiting: 0, joined: 1, refused: 2, cancelled: 3 } as const

/** Whether a merchant is a sole trader or an enterprise. Only enterprises must upload a business licence. */
export const STORE_NATURE = { person: 0, enterprise: 1 } as const

export const STORE_LIMITS = { name: 20, introduce: [30, 500], album: [3, 20], review: 500, media: 9 } as const

const publicFields = {
  id,
  storeName: name,
  avatarImg: text,
  storeNature: oneOfOrDefault([0, 1], 0),
  storeType: number,
  storeTypeName: text,
  /** When the merchant opens and closes each day, as "HH:mm" */
  openHoursStart: text,
  openHoursEnd: text,
  storePhone: text,
  pname: text,
  cityname: text,
  adname: text,
  detailAddress: name,
  lng: number,
  lat: number,
  introduce: longText,
  photoAlbumList: list(key),
  /** The average rating in the merchant's reviews, with one decimal; empty without reviews */
  score: text,
  /**
   * The distance in kilometres between the merchant and the position in the request; missing if the request contains
   * none
   */
  distance: optional(number),
}

/** The data of a merchant that everybody can see */
export const storeRecord = record(publicFields)
export type StoreRecord = Infer<typeof storeRecord>

/** Web maps end at about this latitude, north and south. */
const MAX_LATITUDE = 85
/** Whether coordinates can be shown on the map. Invalid ones, such as 0/0, would zoom it out to the whole world. */
export const hasValidCoordinates = ({ lat, lng }: Record<'lat' | 'lng', number>): boolean =>
  Math.abs(lat) <= MAX_LATITUDE && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0)

/** Pictures of the owner's identity card and the business licence, which customers can't see */
const documents = { cardImgFront: text, cardImgReverse: text, businessLicense: text }

/** A merchant as its owner sees it, with the uploaded documents and whether the application was approved */
export const storeApplication = record({
  ...publicFields,
  ...documents,
  state: oneOfOrDefault([0, 1, 2, 3], 0),
  /** Why the merchant's application was refused */
  auditIdea: text,
})
export type StoreApplication = Infer<typeof storeApplication>

/**
 * The form for registering as a merchant. New pictures are sent as "/bucket/name", unchanged ones as the URL from the
 * server.
 */
export type MerchantApplicationForm = Omit<StoreApplication, 'id' | 'state' | 'auditIdea' | 'score' | 'distance'>

/** How to sort merchants: 0 nearest first, 1 by distance and rating together, 2 best rated first */
export type StoreSort = 0 | 1 | 2

/** The merchant's name and the link for its printed QR code */
export const storeCode = record({ storeName: name, qrUrl: text })
export type StoreCode = Infer<typeof storeCode>

export const storePage = record({ totalElements: number, storeVo: list(storeRecord) })
export type StorePage = Infer<typeof storePage>

/** How many merchants a city or province has, and where the map shows that number */
const storeGroup = record({ lat: number, lng: number, storeCount: number })
export type StoreGroup = Infer<typeof storeGroup>

export const storeMap = record({ storeList: list(storeRecord), cityNameList: list(storeGroup), provinceNameList: list(storeGroup) })
export type StoreMap = Infer<typeof storeMap>

export const storeType = record({ id, name })
export type StoreType = Infer<typeof storeType>

/** What a banner opens: a page of the app, whose parameters are the JSON in `content`, or a website */
export const BANNER_TYPE = { appPage: 0, website: 1 } as const

/** A banner on the page of merchants */
export const banner = record({ bannerImgUrlPath: text, skipUrl: text, type: number, content: text })
export type Banner = Infer<typeof banner>

export const REVIEW_MEDIA_TYPE = { picture: 0, video: 1 } as const

/** A picture, or a video with its cover, in a review of a merchant */
const reviewMedia = record({ type: oneOfOrDefault([0, 1], 0), image: text, video: text, videoImage: text })
export type ReviewMedia = Infer<typeof reviewMedia>

export const storeEvaluate = record({
  id: optional(number),
  content: text,
  score: number,
  contentImgList: list(reviewMedia),
  /** Whether the review is anonymous. Then the server doesn't send its author's name and avatar. */
  anonymity: flag,
  userName: name,
  userAvatar: text,
  createTime: number,
})
export type StoreEvaluate = Infer<typeof storeEvaluate>

export const evaluatePage = record({ totalElements: number, content: list(storeEvaluate) })
export type EvaluatePage = Infer<typeof evaluatePage>

/** A new review of a merchant. `score` is text such as "5.0". */
export interface NewEvaluate {
  storeId: number
  title: string
  content: string
  score: string
  contentFile: Partial<ReviewMedia>[]
  anonymity: 0 | 1
}

/** The content of a message that recommends a merchant */
export const merchantCard = record({ id, storeName: name, score: text, openHoursStart: text, openHoursEnd: text, avatarImg: text })
