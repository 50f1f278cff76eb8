import type { MomentRow } from '@/data/types'
import { wholeText } from '@/common/foreign'
import { readJson } from '@/common/json'
import { ourPicture } from '@/common/ours'
import { siteinfo } from '@/config/siteinfo'
import { MOMENT_TYPE } from '@/wire/moment'

/** A picture as the server keeps it: the whole one, and a preview as large as `tw` × `th` */
export interface MomentImage {
  bucket: string
  image: string
  thumb: string
  ow: number
  oh: number
  tw: number
  th: number
}

export interface MomentVideo {
  bucket: string
  video: string
  /** The frame that stands for it */
  image: string
  /** In bytes */
  size: number
  /** In seconds */
  duration: number
  /** 0: wider than tall */
  mode: 0 | 1
  width: number
  height: number
}

export interface Picture {
  url: string
  full: string
  width: number
  height: number
}

export interface Video {
  url: string
  poster: string
  duration: number
  width: number
  height: number
}

export interface Media {
  pictures: Picture[]
  video?: Video
}

const MOST_PICTURES = 9
const UNKNOWN_PX = 480

const fileAddress = (bucket: unknown, name: unknown) => `${siteinfo.baseUrl}/file/${encodeURIComponent(wholeText(String(bucket)))}/${encodeURIComponent(wholeText(String(name)))}`
const pixels = (value: unknown) => Number(value) > 0 ? Number(value) : UNKNOWN_PX

function pictureOf({ bucket, image, tw, th, urlPath }: Record<string, unknown>): Picture {
  const full = fileAddress(bucket, image)
  return { url: ourPicture(String(urlPath ?? '')) || full, full, width: pixels(tw), height: pixels(th) }
}

function videoOf({ bucket, video, image, duration, width, height }: Record<string, unknown>): Video {
  return { url: fileAddress(bucket, video), poster: fileAddress(bucket, image), duration: Number(duration) || 0, width: pixels(width), height: pixels(height) }
}

/** What a moment shows beside its text. One picture comes alone, several as a list. */
export function readMedia({ type, content }: Pick<MomentRow, 'type' | 'content'>): Media {
  const found = readJson<object>(content)
  const media = (Array.isArray(found) ? found : found ? [found] : []).filter(one => one !== null && typeof one === 'object').slice(0, MOST_PICTURES)
  return type === MOMENT_TYPE.video && media.length
    ? { pictures: [], video: videoOf(media[0]) }
    : { pictures: media.map(pictureOf) }
}

export interface Spot {
  latitude: number
  longitude: number
  address: string
  name: string
}

/** Where a moment was made; the store keeps it beside the phone. */
export function readSpot({ metadata }: Pick<MomentRow, 'metadata'>): Spot | undefined {
  const { lat, lng, address, addressName } = readJson<{ location?: Record<string, unknown> }>(metadata)?.location ?? {}
  const name = String(addressName ?? '')
  const shown = String(address ?? '') || name
  return shown && lat !== undefined && lng !== undefined ? { latitude: Number(lat), longitude: Number(lng), address: shown, name: name || shown } : undefined
}
