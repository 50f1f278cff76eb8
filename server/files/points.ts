import { Buffer } from 'node:buffer'
import { closeSync, openSync, readSync } from 'node:fs'

/** A few bytes of the file from there on; behind its end stand zeros. */
type Look = (at: number, length?: number) => Buffer

const STEPS = 2000

function ofJpeg(look: Look): number {
  for (let at = 2, step = 0; step < STEPS; step++) {
    const [mark, kind, high, low] = look(at)
    if (mark !== 0xFF)
      break
    if (kind === 0xFF) {
      at++
      continue
    }
    // A frame's head; three numbers among them mean tables.
    if (kind >= 0xC0 && kind <= 0xCF && ![0xC4, 0xC8, 0xCC].includes(kind))
      return look(at + 5).readUInt16BE() * look(at + 7).readUInt16BE()
    at += 2 + high * 256 + low
  }
  return Infinity
}

/** The first frame may be larger than the picture says of itself. */
function ofGif(look: Look): number {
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

function ofWebp(look: Look): number {
  const kind = look(12, 4).toString('latin1')
  if (kind === 'VP8X')
    return (look(24).readUIntLE(0, 3) + 1) * (look(27).readUIntLE(0, 3) + 1)
  if (kind === 'VP8L')
    return ((look(21).readUInt32LE() & 0x3FFF) + 1) * ((look(21).readUInt32LE() >> 14 & 0x3FFF) + 1)
  return (look(26).readUInt16LE() & 0x3FFF) * (look(28).readUInt16LE() & 0x3FFF)
}

const HEAD = 256 * 1024
/** Of several pictures in one file, as phones write them, the largest */
function ofHeif(look: Look): number {
  const head = look(0, HEAD)
  let most = 0
  for (let at = head.indexOf('ispe'); at >= 0 && at < HEAD - 16; at = head.indexOf('ispe', at + 4))
    most = Math.max(most, head.readUInt32BE(at + 8) * head.readUInt32BE(at + 12))
  return most
}

const FORMATS: [mark: string, at: number, type: string, points: (look: Look) => number][] = [
  ['\x89PNG', 0, 'image/png', look => look(16).readUInt32BE() * look(20).readUInt32BE()],
  ['\xFF\xD8', 0, 'image/jpeg', ofJpeg],
  ['GIF8', 0, 'image/gif', ofGif],
  ['WEBP', 8, 'image/webp', ofWebp],
  ['BM', 0, 'image/bmp', look => Math.abs(look(18).readInt32LE() * look(22).readInt32LE())],
  ['ftypavi', 4, 'image/avif', ofHeif],
  ['ftyphei', 4, 'image/heic', ofHeif],
  ['ftypmif', 4, 'image/heif', ofHeif],
]

export interface PictureFormat {
  /** By what the file holds, not by what its sender calls it */
  type: string
  /** How many points the picture has once it is unpacked: each takes four bytes on the phone that shows it. Infinity for a file that hides it. */
  points: number
}

/** Undefined for what is no picture. */
export function pictureFormat(path: string): PictureFormat | undefined {
  const file = openSync(path, 'r')
  const look: Look = (at, length = 8) => {
    const bytes = Buffer.alloc(length)
    readSync(file, bytes, 0, length, at)
    return bytes
  }
  try {
    const [,, type, points] = FORMATS.find(([mark, at]) => look(at, mark.length).toString('latin1') === mark) ?? []
    return type && points ? { type, points: points(look) } : undefined
  }
  finally {
    closeSync(file)
  }
}
