import { Buffer } from 'node:buffer'
import { closeSync, openSync, readSync } from 'node:fs'

/** Reads a few bytes of the file at a position; returns zeros beyond its end. */
type ReadAt = (at: number, length?: number) => Buffer

const MAX_STEPS = 2000

function countJpegPixels(readAt: ReadAt): number {
  for (let at = 2, step = 0; step < MAX_STEPS; step++) {
    const [mark, kind, high, low] = readAt(at)
    if (mark !== 0xFF)
      break
    if (kind === 0xFF) {
      at++
      continue
    }
    // In a JPEG file, the segments with the codes C0 to CF contain the picture's size, except C4, C8 and CC.
    if (kind >= 0xC0 && kind <= 0xCF && ![0xC4, 0xC8, 0xCC].includes(kind))
      return readAt(at + 5).readUInt16BE() * readAt(at + 7).readUInt16BE()
    at += 2 + high * 256 + low
  }
  return Infinity
}

/** Returns the number of pixels in a GIF's first frame, or in the size that its header names if that is larger. */
function countGifPixels(readAt: ReadAt): number {
  const area = (at: number) => readAt(at).readUInt16LE() * readAt(at + 2).readUInt16LE()
  const [flags] = readAt(10)
  let at = 13 + (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  for (let step = 0; step < MAX_STEPS; step++) {
    const [kind] = readAt(at)
    if (kind === 0x2C)
      return Math.max(area(6), area(at + 5))
    if (kind !== 0x21)
      break
    for (at += 2; readAt(at)[0] && step < MAX_STEPS; step++)
      at += readAt(at)[0] + 1
    at++
  }
  return Infinity
}

function countWebpPixels(readAt: ReadAt): number {
  const kind = readAt(12, 4).toString('latin1')
  if (kind === 'VP8X')
    return (readAt(24).readUIntLE(0, 3) + 1) * (readAt(27).readUIntLE(0, 3) + 1)
  if (kind === 'VP8L')
    return ((readAt(21).readUInt32LE() & 0x3FFF) + 1) * ((readAt(21).readUInt32LE() >> 14 & 0x3FFF) + 1)
  return (readAt(26).readUInt16LE() & 0x3FFF) * (readAt(28).readUInt16LE() & 0x3FFF)
}

const HEADER_SIZE = 256 * 1024
/**
 * Returns the pixels of the largest picture in a HEIF or AVIF file, which can contain several; Infinity if the beginning
 * of the file doesn't tell.
 */
function countHeifPixels(readAt: ReadAt): number {
  const head = readAt(0, HEADER_SIZE)
  let maxPixels = 0
  for (let at = head.indexOf('ispe'); at >= 0 && at < HEADER_SIZE - 16; at = head.indexOf('ispe', at + 4))
    maxPixels = Math.max(maxPixels, head.readUInt32BE(at + 8) * head.readUInt32BE(at + 12))
  return maxPixels || Infinity
}

const FORMATS: [mark: string, at: number, type: string, points: (look: ReadAt) => number][] = [
  ['\x89PNG', 0, 'image/png', readAt => readAt(16).readUInt32BE() * readAt(20).readUInt32BE()],
  ['\xFF\xD8', 0, 'image/jpeg', countJpegPixels],
  ['GIF8', 0, 'image/gif', countGifPixels],
  ['WEBP', 8, 'image/webp', countWebpPixels],
  ['BM', 0, 'image/bmp', readAt => Math.abs(readAt(18).readInt32LE() * readAt(22).readInt32LE())],
  ['ftypavi', 4, 'image/avif', countHeifPixels],
  ['ftyphei', 4, 'image/heic', countHeifPixels],
  ['ftypmif', 4, 'image/heif', countHeifPixels],
]

export interface PictureFormat {
  /** MIME type, detected from the content */
  type: string
  /**
   * Number of pixels, each of which takes four bytes of memory when displayed; Infinity if the file doesn't tell
   */
  pixels: number
}

/** Detects the format of a picture and its number of pixels; returns undefined for any other file. */
export function detectPictureFormatAndPixelCount(path: string): PictureFormat | undefined {
  const file = openSync(path, 'r')
  const readAt: ReadAt = (at, length = 8) => {
    const bytes = Buffer.alloc(length)
    readSync(file, bytes, 0, length, at)
    return bytes
  }
  try {
    const [,, type, countPixels] = FORMATS.find(([mark, at]) => readAt(at, mark.length).toString('latin1') === mark) ?? []
    return type && countPixels ? { type, pixels: countPixels(readAt) } : undefined
  }
  finally {
    closeSync(file)
  }
}
