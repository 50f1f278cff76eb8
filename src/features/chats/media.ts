import type { PictureSize } from '@/platform/pictureSize'
import { pickFieldsFromJson } from '@/common/schema'
import { removeLoneSurrogates } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { FORMAT } from '@/wire/formats'

/** The server's storage folder for chat files */
export const [CHAT_BUCKET] = siteinfo.chatImage.split('/').slice(-2)
export const serverUrlOfChatFile = (name: string): string => siteinfo.baseUrl + siteinfo.chatImage + encodeURIComponent(removeLoneSurrogates(name))

export interface PictureContent {
  bucket: string
  image: string
  oh: number
  ow: number
  th: number
  tw: number
  thumb: string
}

export interface VideoContent {
  bucket: string
  /** File size in bytes */
  size: number
  /** Length of the video in seconds */
  duration: number
  /** Orientation of the video. 0: landscape, 1: portrait */
  mode: 0 | 1
  video: string
  /** File name of the poster, which is displayed until the video plays */
  image: string
  height: number
  width: number
}

export interface FileContent {
  bucket: string
  /** The name under which the server stores the file */
  file: string
  /** The file's original name, which is displayed */
  name: string
  size: number
}

/** Result of the file picker: a file from an earlier message, already on the server, or a new one from this device */
export type ChosenFile = { type: 'fileHis' } & FileContent | { type: 'fileSend', file: File }

interface Content {
  content: string
}

const MAX_NAME_LENGTH = 200
const DEFAULT_SIZE = 480

const CONTENT_FIELDS = { bucket: 'text', image: 'text', thumb: 'text', video: 'text', file: 'text', name: 'name', ow: 'number', oh: 'number', width: 'number', height: 'number', duration: 'number', size: 'number' } as const

/**
 * Reads the fields of a picture, video or file message. Missing or invalid ones become empty, because other people's
 * apps may have written anything.
 */
function parseContent({ content }: Content) {
  const fields = pickFieldsFromJson(content, CONTENT_FIELDS) ?? {}
  const text = (name: 'bucket' | 'image' | 'thumb' | 'video' | 'file' | 'name') => fields[name]?.slice(0, MAX_NAME_LENGTH) ?? ''
  const size = (name: 'ow' | 'oh' | 'width' | 'height' | 'duration' | 'size') => Math.max(0, fields[name] ?? 0)
  const sizes = (width: 'ow' | 'width', height: 'oh' | 'height'): PictureSize => ({ width: size(width) || DEFAULT_SIZE, height: size(height) || DEFAULT_SIZE })
  return { text, size, sizes }
}

/** Returns the names of a picture message's files, and the picture's size. `serverUrlOfChatFile` returns a file's URL. */
export function parsePictureMessage(message: Content): { imageName: string, thumbName: string } & PictureSize | undefined {
  const { text, sizes } = parseContent(message)
  const full = text('image') || text('thumb')
  return full ? { imageName: full, thumbName: text('thumb') || full, ...sizes('ow', 'oh') } : undefined
}

/** Returns the names of a video message's files, and the video's size and duration in seconds. */
export function parseVideoMessage(message: Content): { videoName: string, posterName: string, duration: number } & PictureSize | undefined {
  const { text, size, sizes } = parseContent(message)
  return text('video') ? { videoName: text('video'), posterName: text('image'), duration: Math.round(size('duration')), ...sizes('width', 'height') } : undefined
}

export function parseFileMessage(message: Content): FileContent | undefined {
  const { text, size } = parseContent(message)
  return text('file') ? { bucket: text('bucket'), file: text('file'), name: text('name') || text('file'), size: size('size') } : undefined
}

/** Returns the names of the files that must be uploaded before the message is sent. */
export function fileNamesOfMessage(message: Content & { format: number }): string[] {
  switch (message.format) {
    case FORMAT.picture: {
      const picture = parsePictureMessage(message)
      return picture ? [picture.thumbName, picture.imageName] : []
    }
    case FORMAT.video: {
      const video = parseVideoMessage(message)
      return video ? [video.posterName, video.videoName] : []
    }
    case FORMAT.voice:
    case FORMAT.file: {
      const file = parseFileMessage(message)
      return file ? [file.file] : []
    }
    default:
      return []
  }
}
