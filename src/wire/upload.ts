import type { Infer, Schema } from '@/common/schema'
import { anyRecord, optional, record, text } from '@/common/schema'

export const uploadSign = record({
  /** The storage service's URL to which a file is uploaded, and the signed form fields to send with the file */
  host: text,
  parameters: anyRecord as Schema<Record<string, string>>,
})
export type UploadSign = Infer<typeof uploadSign>

/**
 * What pictures are uploaded to the shop for. 0: product reviews and sellers' documents, 1: evidence in refund requests
 */
export type ShopUploadType = 0 | 1

/** A picture that was uploaded to the shop server */
export interface ShopPicture {
  picUrl: string
}

/** The main server's folders for uploaded files, in which the server chooses the file names */
export const UPLOAD_FOLDERS = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods'] as const

export type UploadFolder = typeof UPLOAD_FOLDERS[number]

/**
 * Maximum number of pixels in a picture and in an avatar. Displaying it takes four bytes of memory for each pixel,
 * however small the file is.
 */
export const MAX_PICTURE_PIXELS = 16_000_000
export const MAX_AVATAR_PIXELS = 1_000_000

/** A file that the server has stored after an upload */
export const uploadedFile = record({
  bucket: text,
  name: text,
  url: text,
  /** URL of the cover picture, if the server has created one for an uploaded video */
  videoImage: optional(text),
})
export type UploadedFile = Infer<typeof uploadedFile>
