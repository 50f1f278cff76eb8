/*
 * Builds tiny pictures and videos byte by byte and checks that only the position disappears from
 * them. Each case is created twice, with the position and with blanks or zeros in its place, and
 * the second file is the expected result. Damaged and unrecognised files must come back byte for
 * byte.
 */
import { Buffer } from 'node:buffer'
import { crc32 } from 'node:zlib'
import { expect, it } from 'vitest'
import { removePosition } from './removePosition'

type Part = string | Buffer
/**
 * In latin1 each character up to \xFF is one byte, so binary headers can be written as text.
 */
const join = (...parts: Part[]) => Buffer.concat(parts.map(part => Buffer.from(part as string, 'latin1')))
const long = (value: number) => Buffer.from(value.toString(16).padStart(8, '0'), 'hex')

async function withoutPosition(file: Buffer): Promise<Buffer> {
  return Buffer.from(await (await removePosition(new Blob([new Uint8Array(file)]))).arrayBuffer())
}

/** Exif data with an orientation and, if `hasPosition`, a latitude; otherwise with zeros in its place */
function createExif(isLittleEndian: boolean, hasPosition: boolean): Buffer {
  // The hex is written with the highest byte first and reversed for little-endian files.
  const order = (hex: string) => isLittleEndian ? Buffer.from(hex, 'hex').reverse() : Buffer.from(hex, 'hex')
  const entry = (tag: string, type: string, count: string, value: Buffer) => join(order(tag), order(type), order(count), value)
  // The offsets depend on this layout. The main directory begins at 8 and takes 2 + 2 × 12 + 4 =
  // 30 bytes, so the GPS directory begins at 38, or 0x26. That one takes 18 bytes, so its value
  // stands at 56, or 0x38. Three values of 8 bytes need 24, the length of the words here.
  const latitude = join(order('0001'), entry('0002', '0005', '00000003', order('00000038')), order('00000000'), 'thirty-one degrees north')
  return join(isLittleEndian ? 'II*\0' : 'MM\0*', order('00000008'), order('0002'), entry('0112', '0003', '00000001', join(order('0006'), '\0\0')), entry('8825', '0004', '00000001', order('00000026')), order('00000000'), hasPosition ? latitude : Buffer.alloc(latitude.length))
}

/**
 * The size of a box includes its own 8 bytes of size and type.
 */
const box = (type: string, ...content: Part[]) => join(long(8 + join(...content).length), type, ...content)
const POSITION = '+31.2304+121.4737+004.5/'
const BLANK = ' '.repeat(POSITION.length)

it('overwrites only the position in pictures and videos', async () => {
  // The size 1 announces a 64-bit size, which counts the 16 bytes of that longer header. The
  // "loci" in `mvhd` is mere content: the bytes before it, read as a size, lead out of the box, so
  // it stays.
  const cases: Record<string, (position: string, hasPosition: boolean) => Buffer> = {
    'a photo': (_, hasPosition) => join('\xFF\xD8\xFF\xE1\0\x66Exif\0\0', createExif(false, hasPosition), '\xFF\xDAphoto'),
    'an iPhone\'s photo': (_, hasPosition) => join(box('ftyp', 'heic'), box('mdat', createExif(true, hasPosition), 'photo')),
    'an edited picture': position => join('RIFF\0\0\0\0WEBP', `<x exif:GPSLatitude="${position}" tiff:Orientation="6"><drone:Longitude>${position}</drone:Longitude>`),
    // The video's own data isn't searched, however large it is.
    'an iPhone\'s video': position => join(box('ftyp', 'qt  '), long(1), 'mdat', long(0), long(16 + POSITION.length), POSITION, box('moov', box('meta', box('ilst', box('data', position)))), long(0), 'mdat', POSITION),
    'an Android phone\'s video': (_, hasPosition) => join(box('ftyp', 'mp42'), box('moov', box('mvhd', 'loci'), box('udta', ...['\xA9xyz', 'loci'].map(type => hasPosition ? box(type, POSITION) : box('free', '\0'.repeat(POSITION.length)))))),
  }
  for (const [name, create] of Object.entries(cases))
    expect(await withoutPosition(create(POSITION, true)), name).toEqual(create(BLANK, false))
})

it('keeps the orientation of a PNG picture valid, and removes its encoded metadata', async () => {
  // The length counts the content alone, but the checksum covers type and content, so it must be
  // renewed when Exif data is blanked.
  const chunk = (type: string, content: Part) => join(long(join(content).length), type, content, long(crc32(join(type, content))))
  // The encoded profile vanishes as a whole chunk, while the title stays.
  const create = (hasPosition: boolean) => join('\x89PNG\r\n\x1A\n', chunk('eXIf', createExif(false, hasPosition)), hasPosition ? chunk('zTXt', 'Raw profile type exif\0\0x') : '', chunk('tEXt', 'Title\0Sea'), chunk('IEND', ''))
  expect(await withoutPosition(create(true))).toEqual(create(false))
})

it('leaves damaged and other files unchanged', async () => {
  const exif = createExif(false, true)
  // The first two lead reads out of the file before anything is overwritten. Box sizes of 4 and 0
  // are shorter than a header; going on from a size of 0 would never advance.
  const damaged = [
    join('\xFF\xD8', exif.subarray(0, 50)),
    join('\xFF\xD8', exif.subarray(0, 30), long(0xFFFFFFF0), exif.subarray(34)),
    join('\x89PNG\r\n\x1A\n', long(0xFFFFFFF0), 'eXIf', exif),
    join(box('ftyp', 'mp42'), long(4), 'moov', POSITION),
    join(box('ftyp', 'mp42'), long(1), 'moov', long(0), long(0), POSITION),
    join(box('ftyp', 'mp42'), box('moov', long(999), 'loci', 'half a box')),
    join('GIF89a', POSITION),
    join(''),
  ]
  for (const file of damaged)
    expect(await withoutPosition(file)).toEqual(file)
})
