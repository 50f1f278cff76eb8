import { Buffer } from 'node:buffer'
import { closeSync, openSync, readSync } from 'node:fs'

/** Reads a few bytes of the file at a position; returns zeros beyond its end. */
type ReadAt = (at: number, length?: number) => Buffer

const STEPS = 2000

function countJpegPixels(look: ReadAt): number {
  for (let at = 2, step = 0; step < STEPS; step++) {
    const [mark, kind, high, low] = look(at)
    if (mark !== 0xFF)
      break
    if (kind === 0xFF) {
      at++
      continue
    }
    // A frame header contains the size. These three markers look similar, but contain tables.
    if (kind >= 0xC0 && kind <= 0xCF && ![0xC4, 0xC8, 0xCC].includes(kind))
      return look(at + 5).readUInt16BE() * look(at + 7).readUInt16BE()
    at += 2 + high * 256 + low
  }
  return Infinity
}

/** The first frame can be larger than the size in the file's header. */
function countGifPixels(look: ReadAt): number {
  const area = (at: number) => look(at).readUInt16LE() * look(at + 2).readUInt16LE()
  const [colours] = look(10)
  let at = 13 + (colours & 0x80 ? 3 * 2 ** ((colours & 7) + 1) : 0)
  for (let step = 0; step < STEPS; step++) {
    const [kind] = look(at)
    if (kind === 0x2C)
      return Math.max(area(6), area(at + 5))
    if (kind !== 0x21)
      break
    for (at += 2; look(at)[0] && step < STEPS; step++)
      at += look(at)[0] + 1
    at++
  }
  return Infinity
}

function countWebpPixels(look: ReadAt): number {
  const kind = look(12, 4).toString('latin1')
  if (kind === 'VP8X')
    return (look(24).readUIntLE(0, 3) + 1) * (look(27).readUIntLE(0, 3) + 1)
  if (kind === 'VP8L')
    return ((look(21).readUInt32LE() & 0x3FFF) + 1) * ((look(21).readUInt32LE() >> 14 & 0x3FFF) + 1)
  return (look(26).readUInt16LE() & 0x3FFF) * (look(28).readUInt16LE() & 0x3FFF)
}

const HEADER_SIZE = 256 * 1024
/** A file can contain several pictures; returns the size of the largest. */
function countHeifPixels(look: ReadAt): number {
  const head = look(0, HEADER_SIZE)
  let most = 0
  for (let at = head.indexOf('ispe'); at >= 0 && at < HEADER_SIZE - 16; at = head.indexOf('ispe', at + 4))
    most = Math.max(most, head.readUInt32BE(at + 8) * head.readUInt32BE(at + 12))
  return most
}

const FORMATS: [mark: string, at: number, type: string, points: (look: ReadAt) => number][] = [
  ['\x89PNG', 0, 'image/png', look => look(16).readUInt32BE() * look(20).readUInt32BE()],
  ['\xFF\xD8', 0, 'image/jpeg', countJpegPixels],
  ['GIF8', 0, 'image/gif', countGifPixels],
  ['WEBP', 8, 'image/webp', countWebpPixels],
  ['BM', 0, 'image/bmp', look => Math.abs(look(18).readInt32LE() * look(22).readInt32LE())],
  ['ftypavi', 4, 'image/avif', countHeifPixels],
  ['ftyphei', 4, 'image/heic', countHeifPixels],
  ['ftypmif', 4, 'image/heif', countHeifPixels],
]

export interface PictureFormat {
  /** MIME type, detected from the content */
  type: string
  /** Number of pixels: each takes four bytes of memory when displayed. Infinity if it can't be found out. */
  pixels: number
}

/** Detects format and size of a picture; returns undefined for any other file. */
export function detectPictureFormat(path: string): PictureFormat | undefined {
  const file = openSync(path, 'r')
  const look: ReadAt = (at, length = 8) => {
    const bytes = Buffer.alloc(length)
    readSync(file, bytes, 0, length, at)
    return bytes
  }
  try {
    const [,, type, points] = FORMATS.find(([mark, at]) => look(at, mark.length).toString('latin1') === mark) ?? []
    return type && points ? { type, pixels: points(look) } : undefined
  }
  finally {
    closeSync(file)
  }
}
