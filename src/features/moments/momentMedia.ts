import type { MomentRow } from '@/data/types'
import { tryParseJson } from '@/common/json'
import { trustedPictureUrl } from '@/common/trustedUrls'
import { removeLoneSurrogates } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { MOMENT_LIMITS, MOMENT_TYPE } from '@/wire/moment'

/**
 * A picture of a moment as the server stores it: the names of the original (`ow` × `oh` pixels) and of its preview
 * (`tw` × `th` pixels)
 */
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
  /** File name of the picture that is shown before the video plays */
  image: string
  /** Size of the video file in bytes */
  size: number
  /** Length of the video in seconds */
  duration: number
  /** Orientation of the video. 0: landscape; 1: portrait or square */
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

/**
 * Parses the pictures or video of a moment. `content` holds a list of pictures, but a single picture or video without a
 * list.
 */
export function parseMomentMedia({ type, content }: Pick<MomentRow, 'type' | 'content'>): MomentMedia {
  const parsedContent = tryParseJson<object>(content)
  const media = (Array.isArray(parsedContent) ? parsedContent : parsedContent ? [parsedContent] : []).filter(one => one !== null && typeof one === 'object').slice(0, MOMENT_LIMITS.pictures)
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

/**
 * Returns the place that the author added to a moment; undefined if there is none. It's stored in `metadata`, together
 * with the phone's model.
 */
export function parseMomentSpot({ metadata }: Pick<MomentRow, 'metadata'>): MomentSpot | undefined {
  const { lat, lng, address, addressName } = tryParseJson<{ location?: Record<string, unknown> }>(metadata)?.location ?? {}
  const name = String(addressName ?? '')
  const displayedAddress = String(address ?? '') || name
  return displayedAddress && lat !== undefined && lng !== undefined ? { latitude: Number(lat), longitude: Number(lng), address: displayedAddress, name: name || displayedAddress } : undefined
}
