import type { Read, Reader } from '@/common/read'
import { anyRecord, maybe, record, text } from '@/common/read'

export const uploadSign = record({
  /** The storage's address, and the signed fields that it wants with the file */
  host: text,
  parameters: anyRecord as Reader<Record<string, string>>,
})
export type UploadSign = Read<typeof uploadSign>

/** 0: goods reviews and a seller's papers, 1: what proves a complaint about goods */
export type ShopUploadType = 0 | 1

/** A picture that the shop has taken */
export interface ShopPicture {
  picUrl: string
}

/** Where the main server keeps what pages upload, in the order of their numbers */
export const UPLOAD_FOLDERS = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods'] as const

export type UploadFolder = typeof UPLOAD_FOLDERS[number]

/** So many points a picture may have, and one that stands for somebody: whoever sees it unpacks four bytes for each, however little it weighs. */
export const PICTURE_POINTS = 16_000_000
export const FACE_POINTS = 1_000_000

/** How the server names a file that it has taken */
export const uploadedFile = record({
  bucket: text,
  name: text,
  url: text,
  /** The cover that the server has made of a film */
  videoImage: maybe(text),
})
export type UploadedFile = Read<typeof uploadedFile>
