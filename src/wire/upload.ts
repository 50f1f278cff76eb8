import type { Infer, Schema } from '@/common/schema'
import { anyRecord, optional, record, text } from '@/common/schema'

export const uploadSign = record({
  /** The storage service's URL and the signed form fields to send with the file */
  host: text,
  parameters: anyRecord as Schema<Record<string, string>>,
})
export type UploadSign = Infer<typeof uploadSign>

/** 0: product reviews and seller documents, 1: evidence for complaints about products */
export type ShopUploadType = 0 | 1

/** A picture uploaded to the shop */
export interface ShopPicture {
  picUrl: string
}

/** Upload folders on the main server; their index is the number in requests. */
export const UPLOAD_FOLDERS = ['album', 'complaint', 'storeOffline', 'evaluate', 'live', 'idea', 'liveGoods'] as const

export type UploadFolder = typeof UPLOAD_FOLDERS[number]

/** Maximum number of pixels of pictures and avatars. Each pixel takes four bytes of memory, however small the file is. */
export const MAX_PICTURE_PIXELS = 16_000_000
export const MAX_AVATAR_PIXELS = 1_000_000

/** A file stored by the server */
export const uploadedFile = record({
  bucket: text,
  name: text,
  url: text,
  /** The cover picture that the server has created for a video */
  videoImage: optional(text),
})
export type UploadedFile = Infer<typeof uploadedFile>
