import type { StoredFile } from '../files/store'
import { Buffer } from 'node:buffer'
import { MAX_AVATAR_PIXELS } from '@/wire/upload'
import { createChildTask } from '../childTask'
import { runFairly } from '../fairQueue'
import { detectPictureFormatAndPixelCount } from '../files/pictureFormat'
import { diskPathOf, MAX_PICTURE_SIZE } from '../files/store'
import { Refusal } from '../refusal'

/** Longest time for shrinking a picture. A normal one with a million pixels takes 15 ms. */
const TIMEOUT_MS = 1500
const MAX_CACHED = 1000

const shrink = createChildTask<{ path: string, type: string }, Uint8Array>(new URL('thumbnailProcess.ts', import.meta.url).href, TIMEOUT_MS)
/** Cached thumbnails. A picture that can't be drawn is cached as undefined, so that the server doesn't try again. */
const thumbnails = new Map<string, Promise<string | undefined>>()
/** Returns a file's cache key. It includes the time of the upload, because file ids start again after `/dev/reset`. */
const keyOf = ({ id, createtime }: Readonly<StoredFile>) => `${id} ${createtime}`

async function draw(file: Readonly<StoredFile>, clientIp: string): Promise<string | undefined> {
  const path = diskPathOf(file)
  try {
    const format = detectPictureFormatAndPixelCount(path)
    if (!format || format.pixels > MAX_AVATAR_PIXELS || file.size > MAX_PICTURE_SIZE)
      return undefined
    const png = await runFairly(clientIp, () => shrink({ path, type: format.type }))
    return `data:image/png;base64,${Buffer.from(png).toString('base64')}`
  }
  catch (error) {
    if (error instanceof Refusal)
      thumbnails.delete(keyOf(file))
    return undefined
  }
}

/** Returns a small copy of an uploaded picture as a data URL, or undefined if it can't be drawn. */
export function getThumbnailDataUrl(file: Readonly<StoredFile>, clientIp: string): Promise<string | undefined> {
  const key = keyOf(file)
  const thumbnail = thumbnails.get(key) ?? draw(file, clientIp)
  thumbnails.delete(key)
  thumbnails.set(key, thumbnail)
  if (thumbnails.size > MAX_CACHED)
    thumbnails.delete(thumbnails.keys().next().value!)
  return thumbnail
}
