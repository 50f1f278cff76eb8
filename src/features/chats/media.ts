import type { PictureSize } from '@/platform/pictureSize'
import { wholeText } from '@/common/foreign'
import { readFields } from '@/common/read'
import { siteinfo } from '@/config/siteinfo'
import { FORMAT } from '@/wire/formats'

/** The server's space for what chats carry */
export const [BUCKET] = siteinfo.chatImage.split('/').slice(-2)
export const addressOfFile = (name: string): string => siteinfo.baseUrl + siteinfo.chatImage + encodeURIComponent(wholeText(name))

export interface PictureContent {
  bucket: string
  image: string
  oh: number
  ow: number
  th: number
  tw: number
  /** The small copy */
  thumb: string
}

export interface VideoContent {
  bucket: string
  /** In bytes */
  size: number
  /** In seconds */
  duration: number
  /** 0: wider than high */
  mode: 0 | 1
  video: string
  /** The poster */
  image: string
  height: number
  width: number
}

export interface FileContent {
  bucket: string
  /** What the server calls it */
  file: string
  /** What people call it */
  name: string
  size: number
}

/** What the file picker hands back: a file of an earlier message, which the server has, or one of this device */
export type ChosenFile = { type: 'fileHis' } & FileContent | { type: 'fileSend', file: File }

interface Content {
  content: string
}

const LONGEST_NAME = 200
const MISSING = 480

const SHAPE = { bucket: 'text', image: 'text', thumb: 'text', video: 'text', file: 'text', name: 'name', ow: 'number', oh: 'number', width: 'number', height: 'number', duration: 'number', size: 'number' } as const

/** What others sent is taken for what it should be, not for what it says. */
function read({ content }: Content) {
  const fields = readFields(content, SHAPE) ?? {}
  const text = (name: 'bucket' | 'image' | 'thumb' | 'video' | 'file' | 'name') => fields[name]?.slice(0, LONGEST_NAME) ?? ''
  const size = (name: 'ow' | 'oh' | 'width' | 'height' | 'duration' | 'size') => Math.max(0, fields[name] ?? 0)
  const sizes = (width: 'ow' | 'width', height: 'oh' | 'height'): PictureSize => ({ width: size(width) || MISSING, height: size(height) || MISSING })
  return { text, size, sizes }
}

export function readPicture(message: Content): { image: string, thumb: string } & PictureSize | undefined {
  const { text, sizes } = read(message)
  const full = text('image') || text('thumb')
  return full ? { image: full, thumb: text('thumb') || full, ...sizes('ow', 'oh') } : undefined
}

export function readVideoMessage(message: Content): { video: string, poster: string, duration: number } & PictureSize | undefined {
  const { text, size, sizes } = read(message)
  return text('video') ? { video: text('video'), poster: text('image'), duration: Math.round(size('duration')), ...sizes('width', 'height') } : undefined
}

export function readFile(message: Content): FileContent | undefined {
  const { text, size } = read(message)
  return text('file') ? { bucket: text('bucket'), file: text('file'), name: text('name') || text('file'), size: size('size') } : undefined
}

/** The files that a message speaks of: they arrive before it. */
export function filesOf(message: Content & { format: number }): string[] {
  switch (message.format) {
    case FORMAT.picture: {
      const picture = readPicture(message)
      return picture ? [picture.thumb, picture.image] : []
    }
    case FORMAT.video: {
      const video = readVideoMessage(message)
      return video ? [video.poster, video.video] : []
    }
    case FORMAT.voice:
    case FORMAT.file: {
      const file = readFile(message)
      return file ? [file.file] : []
    }
    default:
      return []
  }
}
