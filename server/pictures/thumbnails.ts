import type { StoredFile } from '../files/store'
import { Buffer } from 'node:buffer'
import { FACE_POINTS } from '@/wire/upload'
import { createChildTask } from '../childTask'
import { runFairly } from '../fairQueue'
import { pictureFormat } from '../files/points'
import { LARGEST_PICTURE, pathOf } from '../files/store'
import { Refusal } from '../refusal'

/** A picture of a million points takes a hundredth of this. */
const TIMEOUT_MS = 1500
const MAX_KEPT = 1000

const shrink = createChildTask<{ path: string, type: string }, Uint8Array>(new URL('thumbnailProcess.ts', import.meta.url).href, TIMEOUT_MS)
/** Undefined for what can't be drawn: it isn't tried again. */
const thumbnails = new Map<string, Promise<string | undefined>>()
/** A world that begins anew counts its files from one again. */
const keyOf = ({ id, createtime }: Readonly<StoredFile>) => `${id} ${createtime}`

async function draw(file: Readonly<StoredFile>, address: string): Promise<string | undefined> {
  const path = pathOf(file)
  try {
    const format = pictureFormat(path)
    if (!format || format.points > FACE_POINTS || file.size > LARGEST_PICTURE)
      return undefined
    const png = await runFairly(address, () => shrink({ path, type: format.type }))
    return `data:image/png;base64,${Buffer.from(png).toString('base64')}`
  }
  catch (error) {
    if (error instanceof Refusal)
      thumbnails.delete(keyOf(file))
    return undefined
  }
}

/** A small copy of a picture that somebody sent, as an address that holds it whole */
export function thumbnailOf(file: Readonly<StoredFile>, address: string): Promise<string | undefined> {
  const key = keyOf(file)
  const thumbnail = thumbnails.get(key) ?? draw(file, address)
  thumbnails.delete(key)
  thumbnails.set(key, thumbnail)
  if (thumbnails.size > MAX_KEPT)
    thumbnails.delete(thumbnails.keys().next().value!)
  return thumbnail
}
