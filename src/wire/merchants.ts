import type { Infer } from '@/common/schema'
import { flag, id, key, list, longText, name, number, oneOf, optional, record, text } from '@/common/schema'

/** The states of a merchant's application; the owner has withdrawn a cancelled one. */
export const STORE_STATE = { waiting: 0, joined: 1, refused: 2, cancelled: 3 } as const

/** The kinds of merchants; only enterprises have a business licence. */
export const STORE_NATURE = { person: 0, enterprise: 1 } as const

export const STORE_LIMITS = { name: 20, introduce: [30, 500], album: [3, 20], review: 500, media: 9 } as const

const publicFields = {
  id,
  storeName: name,
  avatarImg: text,
  storeNature: oneOf([0, 1], 0),
  storeType: number,
  storeTypeName: text,
  /** "HH:mm" */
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
  /** With one decimal; empty without reviews */
  score: text,
  /** In kilometres from the requested position, if any */
  distance: optional(number),
}

/** The public data of a merchant */
export const storeRecord = record(publicFields)
export type StoreRecord = Infer<typeof storeRecord>

/** Maps don't include the poles. */
const MAX_LATITUDE = 85
/** Excludes invalid coordinates, which would zoom the map out to the whole world. */
export const hasValidCoordinates = ({ lat, lng }: Record<'lat' | 'lng', number>): boolean =>
  Math.abs(lat) <= MAX_LATITUDE && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0)

/** Documents that only the owner and the reviewers can see */
const documents = { cardImgFront: text, cardImgReverse: text, businessLicense: text }

/** A merchant with all data for its owner */
export const storeApplication = record({
  ...publicFields,
  ...documents,
  state: oneOf([0, 1, 2, 3], 0),
  /** The reason for a refusal */
  auditIdea: text,
})
export type StoreApplication = Infer<typeof storeApplication>

/** The application form. Pictures are sent as "/bucket/name" or the URL from the server. */
export type MerchantApplicationForm = Omit<StoreApplication, 'id' | 'state' | 'auditIdea' | 'score' | 'distance'>

/** 0: nearest first, 1: overall, 2: best rated first */
export type StoreSort = 0 | 1 | 2

/** The data of a merchant's printed QR code */
export const storeCode = record({ storeName: name, qrUrl: text })
export type StoreCode = Infer<typeof storeCode>

export const storePage = record({ totalElements: number, storeVo: list(storeRecord) })
export type StorePage = Infer<typeof storePage>

/** The number of merchants in a city or province */
const storeGroup = record({ lat: number, lng: number, storeCount: number })
export type StoreGroup = Infer<typeof storeGroup>

export const storeMap = record({ storeList: list(storeRecord), cityNameList: list(storeGroup), provinceNameList: list(storeGroup) })
export type StoreMap = Infer<typeof storeMap>

export const storeType = record({ id, name })
export type StoreType = Infer<typeof storeType>

/** `type` 0 links to a page of the app, 1 to a website; `content` is JSON with page parameters. */
export const banner = record({ bannerImgUrlPath: text, skipUrl: text, type: number, content: text })
export type Banner = Infer<typeof banner>

/** A picture (`type` 0) or a video with its cover */
const reviewMedia = record({ type: oneOf([0, 1], 0), image: text, video: text, videoImage: text })
export type ReviewMedia = Infer<typeof reviewMedia>

export const storeEvaluate = record({
  id: optional(number),
  content: text,
  score: number,
  contentImgList: list(reviewMedia),
  /** For anonymous reviews, the author's name and avatar are missing. */
  anonymity: flag,
  userName: name,
  userAvatar: text,
  createTime: number,
})
export type StoreEvaluate = Infer<typeof storeEvaluate>

export const evaluatePage = record({ totalElements: number, content: list(storeEvaluate) })
export type EvaluatePage = Infer<typeof evaluatePage>

/** A new review; `score` is text such as "5.0". */
export interface NewEvaluate {
  storeId: number
  title: string
  content: string
  score: string
  contentFile: Partial<ReviewMedia>[]
  anonymity: 0 | 1
}

/** The content of a merchant's card in a chat */
export const merchantCard = record({ id, storeName: name, score: text, openHoursStart: text, openHoursEnd: text, avatarImg: text })
