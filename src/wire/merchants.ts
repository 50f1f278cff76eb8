import type { Read } from '@/common/read'
import { flag, id, key, list, longText, maybe, name, number, oneOf, record, text } from '@/common/read'

/** How far an application has come. A cancelled one was taken out by its owner. */
export const STORE_STATE = { waiting: 0, joined: 1, refused: 2, cancelled: 3 } as const

/** Of an owner, only an enterprise has a licence. */
export const STORE_NATURE = { person: 0, enterprise: 1 } as const

export const STORE_LIMITS = { name: 20, introduce: [30, 500], album: [3, 20], review: 500, media: 9 } as const

const shownFields = {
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
  /** With one decimal; empty without a review */
  score: text,
  /** In kilometres from the position that was sent with the question; none without one */
  distance: maybe(number),
}

/** A merchant as everybody sees it */
export const storeRecord = record(shownFields)
export type StoreRecord = Read<typeof storeRecord>

/** Maps end before the poles. */
const MOST_NORTH = 85
/** A single shop with impossible coordinates would zoom everybody's map out until all shops vanish. */
export const isOnMap = ({ lat, lng }: Record<'lat' | 'lng', number>): boolean =>
  Math.abs(lat) <= MOST_NORTH && Math.abs(lng) <= 180 && (lat !== 0 || lng !== 0)

/** What only the owner and the desk read */
const papers = { cardImgFront: text, cardImgReverse: text, businessLicense: text }

/** A merchant as its owner sees it */
export const storeApplication = record({
  ...shownFields,
  ...papers,
  state: oneOf([0, 1, 2, 3], 0),
  /** Why the desk has refused it */
  auditIdea: text,
})
export type StoreApplication = Read<typeof storeApplication>

/** What an owner sends. Pictures go as "/bucket/name", or as the address that the server gave. */
export type JoiningForm = Omit<StoreApplication, 'id' | 'state' | 'auditIdea' | 'score' | 'distance'>

/** 0: nearest first, 1: overall, 2: best rated */
export type StoreSort = 0 | 1 | 2

/** What stands on the card that a merchant hangs up */
export const storeCode = record({ storeName: name, qrUrl: text })
export type StoreCode = Read<typeof storeCode>

export const storePage = record({ totalElements: number, storeVo: list(storeRecord) })
export type StorePage = Read<typeof storePage>

/** How many merchants a city or a province has */
const storeGroup = record({ lat: number, lng: number, storeCount: number })
export type StoreGroup = Read<typeof storeGroup>

export const storeMap = record({ storeList: list(storeRecord), cityNameList: list(storeGroup), provinceNameList: list(storeGroup) })
export type StoreMap = Read<typeof storeMap>

export const storeType = record({ id, name })
export type StoreType = Read<typeof storeType>

/** `type` 0 leads into the app, 1 to the web; `content` holds the query of a page, as JSON. */
export const banner = record({ bannerImgUrlPath: text, skipUrl: text, type: number, content: text })
export type Banner = Read<typeof banner>

/** A picture (`type` 0) or a video with its cover */
const reviewMedia = record({ type: oneOf([0, 1], 0), image: text, video: text, videoImage: text })
export type ReviewMedia = Read<typeof reviewMedia>

export const storeEvaluate = record({
  id: maybe(number),
  content: text,
  score: number,
  contentImgList: list(reviewMedia),
  /** Written anonymously: the server sends neither name nor picture of the author. */
  anonymity: flag,
  userName: name,
  userAvatar: text,
  createTime: number,
})
export type StoreEvaluate = Read<typeof storeEvaluate>

export const evaluatePage = record({ totalElements: number, content: list(storeEvaluate) })
export type EvaluatePage = Read<typeof evaluatePage>

/** What a new review says; `score` as "5.0" */
export interface NewEvaluate {
  storeId: number
  title: string
  content: string
  score: string
  contentFile: Partial<ReviewMedia>[]
  anonymity: 0 | 1
}

/** What a card in a chat holds of a merchant */
export const merchantCard = record({ id, storeName: name, score: text, openHoursStart: text, openHoursEnd: text, avatarImg: text })
