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

const FORMATS: [mark: string, at: number, points: (look: Look) => number][] = [
  ['\x89PNG', 0, look => look(16).readUInt32BE() * look(20).readUInt32BE()],
  ['\xFF\xD8', 0, ofJpeg],
  ['GIF8', 0, ofGif],
  ['WEBP', 8, ofWebp],
  ['BM', 0, look => Math.abs(look(18).readInt32LE() * look(22).readInt32LE())],
  ['ftypavi', 4, ofHeif],
  ['ftyphei', 4, ofHeif],
  ['ftypmif', 4, ofHeif],
]

/**
 * How many points a picture has once it is unpacked, whatever the file calls itself: each takes four bytes on the phone
 * that shows it. None for what is no picture, without end for one that hides it.
 */
export function pointsIn(path: string): number {
  const file = openSync(path, 'r')
  const look: Look = (at, length = 8) => {
    const bytes = Buffer.alloc(length)
    readSync(file, bytes, 0, length, at)
    return bytes
  }
  try {
    return FORMATS.find(([mark, at]) => look(at, mark.length).toString('latin1') === mark)?.[2](look) ?? 0
  }
  finally {
    closeSync(file)
  }
}
