import type { MomentRow } from '@/data/types'
import { readJson } from '@/common/json'
import { trustedPictureUrl } from '@/common/trustedUrls'
import { removeLoneSurrogates } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { MOMENT_LIMITS, MOMENT_TYPE } from '@/wire/moment'

/** A picture in the format of the server: the original, and a preview of `tw` × `th` pixels */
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
  /** The poster */
  image: string
  /** In bytes */
  size: number
  /** In seconds */
  duration: number
  /** 0: landscape */
  mode: 0 | 1
  width: number
  height: number
}

export interface MomentPicture {
  url: string
  full: string
  width: number
  height: number
}

export interface PlayableVideo {
  url: string
  poster: string
  duration: number
  width: number
  height: number
}

export interface MomentMedia {
  pictures: MomentPicture[]
  video?: PlayableVideo
}

const DEFAULT_SIZE_PX = 480

const fileUrl = (bucket: unknown, name: unknown) => `${siteinfo.baseUrl}/file/${encodeURIComponent(removeLoneSurrogates(String(bucket)))}/${encodeURIComponent(removeLoneSurrogates(String(name)))}`
const toPixels = (value: unknown) => Number(value) > 0 ? Number(value) : DEFAULT_SIZE_PX

function toPicture({ bucket, image, tw, th, urlPath }: Record<string, unknown>): MomentPicture {
  const full = fileUrl(bucket, image)
  return { url: trustedPictureUrl(String(urlPath ?? '')) || full, full, width: toPixels(tw), height: toPixels(th) }
}

function toVideo({ bucket, video, image, duration, width, height }: Record<string, unknown>): PlayableVideo {
  return { url: fileUrl(bucket, video), poster: fileUrl(bucket, image), duration: Number(duration) || 0, width: toPixels(width), height: toPixels(height) }
}

/** Parses the pictures or video of a moment. A single picture is stored without a list. */
export function parseMomentMedia({ type, content }: Pick<MomentRow, 'type' | 'content'>): MomentMedia {
  const found = readJson<object>(content)
  const media = (Array.isArray(found) ? found : found ? [found] : []).filter(one => one !== null && typeof one === 'object').slice(0, MOMENT_LIMITS.pictures)
  return type === MOMENT_TYPE.video && media.length
    ? { pictures: [], video: toVideo(media[0]) }
    : { pictures: media.map(toPicture) }
}

export interface MomentSpot {
  latitude: number
  longitude: number
  address: string
  name: string
}

/** Parses the location of a moment, which is stored in `metadata` together with the phone's model. */
export function parseMomentSpot({ metadata }: Pick<MomentRow, 'metadata'>): MomentSpot | undefined {
  const { lat, lng, address, addressName } = readJson<{ location?: Record<string, unknown> }>(metadata)?.location ?? {}
  const name = String(addressName ?? '')
  const shown = String(address ?? '') || name
  return shown && lat !== undefined && lng !== undefined ? { latitude: Number(lat), longitude: Number(lng), address: shown, name: name || shown } : undefined
}
