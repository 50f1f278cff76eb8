/**
 * Removes from a picture or video the position at which it was taken. Everything else stays, such as a photo's
 * orientation.
 *
 * Pictures, and the metadata of videos, are searched as a whole instead of being parsed. So thumbnails, further pictures
 * in the same file and unusual files are covered, too, and a damaged file can't mislead the search. What is found is
 * overwritten in place, because files contain offsets, which must stay valid.
 */

type Bytes = Uint8Array<ArrayBuffer>

/** Decodes each byte as one character, so that a match in the text has the same position in the file. */
const toSearchableText = (bytes: Bytes) => new TextDecoder('latin1').decode(bytes)

/** Overwrites the text that is found by the pattern's group `value`, which must stand at the end of the match. */
function blankTexts(bytes: Bytes, text: string, pattern: RegExp): void {
  for (const { 0: { length }, index, groups } of text.matchAll(pattern))
    bytes.fill(0x20, index + length - groups!.value.length, index + length)
}

/** A position in XMP, an XML text that photo apps and drones write into pictures and videos */
const XMP_POSITION = /:\w*(?:GPS|Latitude|Longitude)\w*(?:\s*=\s*["']|>)(?<value>[^"'<]+)/gi

const EXIF_START = /II\*\0|MM\0\*/g
const EXIF_ENTRY_BYTES = 12
/** How long a value of each Exif type is, by the type's number */
const EXIF_TYPE_BYTES = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8]
const GPS_DIRECTORY_TAG = 0x8825
const MAX_GPS_TAG = 0x1F
const MAX_GPS_VALUE_BYTES = 1000

/** Overwrites the directory with GPS values in the Exif data that begins at `start`. */
function blankExifPosition(bytes: Bytes, start: number): void {
  const exif = new DataView(bytes.buffer, start)
  const isLittleEndian = bytes[start] === 0x49
  const short = (at: number) => exif.getUint16(at, isLittleEndian)
  const long = (at: number) => exif.getUint32(at, isLittleEndian)
  const entriesOf = (directory: number) => Array.from({ length: short(directory) }, (_, index) => directory + 2 + index * EXIF_ENTRY_BYTES)
  try {
    const pointer = entriesOf(long(4)).find(entry => short(entry) === GPS_DIRECTORY_TAG)
    if (!pointer)
      return
    const directory = long(pointer + 8)
    const values = entriesOf(directory).map(entry => ({ tag: short(entry), size: long(entry + 4) * EXIF_TYPE_BYTES[short(entry + 2)], at: long(entry + 8) }))
    if (!values.every(({ tag, size }) => tag <= MAX_GPS_TAG && size <= MAX_GPS_VALUE_BYTES))
      return
    const blank = (at: number, size: number) => bytes.fill(0, start + at, start + at + size)
    // Values of up to four bytes stand in the directory itself.
    values.filter(({ size }) => size > 4).forEach(({ at, size }) => blank(at, size))
    blank(directory, 2 + values.length * EXIF_ENTRY_BYTES)
  }
  catch {
    // An offset leads out of the file: this isn't Exif data, or it's damaged.
  }
}

function blankPicturePosition(bytes: Bytes): void {
  const text = toSearchableText(bytes)
  for (const { index } of text.matchAll(EXIF_START))
    blankExifPosition(bytes, index)
  blankTexts(bytes, text, XMP_POSITION)
}

function calculateCrc32(bytes: Bytes): number {
  let crc = ~0
  for (const byte of bytes) {
    crc ^= byte
    for (let bit = 0; bit < 8; bit++)
      crc = crc >>> 1 ^ (crc & 1 && 0xEDB88320)
  }
  return ~crc
}

/** Texts in PNG files that can contain a position, often compressed or encoded */
const PNG_METADATA = /^(?:tEXt|zTXt|iTXt)(?:XML:com\.adobe\.xmp|Raw profile type)/

/** Returns a PNG file without its position. The file consists of chunks: length, type, content and checksum. */
function removePngPosition(bytes: Bytes): Bytes[] {
  const view = new DataView(bytes.buffer)
  const parts = [bytes.subarray(0, 8)]
  let at = 8
  while (at + 12 <= bytes.length) {
    const end = at + 12 + view.getUint32(at)
    const start = toSearchableText(bytes.subarray(at + 4, at + 40))
    if (start.startsWith('eXIf') && end <= bytes.length) {
      blankExifPosition(bytes, at + 8)
      view.setInt32(end - 4, calculateCrc32(bytes.subarray(at + 4, end - 4)))
    }
    if (!PNG_METADATA.test(start))
      parts.push(bytes.subarray(at, end))
    at = end
  }
  return [...parts, bytes.subarray(at)]
}

/** Types of boxes in MP4 and MOV files that contain only a position */
const POSITION_BOX = /\xA9xyz|loci/g
/** A position as text, such as "+31.2304+121.4737+004.5/" */
const ISO_6709_POSITION = /(?<value>[+-]\d{2,6}(?:\.\d+)?[+-]\d{3,7}(?:\.\d+)?(?:[+-]\d+(?:\.\d+)?)?\/)/g

function blankVideoPosition(bytes: Bytes): void {
  const text = toSearchableText(bytes)
  blankTexts(bytes, text, ISO_6709_POSITION)
  blankTexts(bytes, text, XMP_POSITION)
  const view = new DataView(bytes.buffer)
  for (const { index } of text.matchAll(POSITION_BOX)) {
    // A box begins with its size, before its type.
    const end = index - 4 + view.getUint32(index - 4)
    if (end < index + 4 || end > bytes.length)
      continue
    // Players skip a box of the type "free", but some refuse a video with an empty position.
    bytes.set(new TextEncoder().encode('free'), index)
    bytes.fill(0, index + 4, end)
  }
}

/** The boxes that contain a video's metadata. The recording itself stands in others, and may be larger than the memory. */
const METADATA_BOXES = ['moov', 'meta', 'udta', 'uuid']
const MAX_METADATA_BYTES = 50 * 1024 * 1024

/** Returns an MP4 or MOV file without its position. Of its boxes only those with metadata are read. */
async function removeVideoPosition(video: Blob): Promise<Blob> {
  let result = video
  for (let at = 0, end = 0; at < video.size; at = end) {
    const header = new DataView(await video.slice(at, at + 16).arrayBuffer())
    if (header.byteLength < 16)
      break
    // 0 means that the box reaches to the end of the file, and 1 that a size of 64 bits follows.
    const size = header.getUint32(0) || video.size - at
    end = at + (size === 1 ? Number(header.getBigUint64(8)) : size)
    if (end < at + 8)
      break
    if (end - at > MAX_METADATA_BYTES || !METADATA_BOXES.includes(toSearchableText(new Uint8Array(header.buffer, 4, 4))))
      continue
    const box = new Uint8Array(await video.slice(at, end).arrayBuffer())
    blankVideoPosition(box)
    result = new Blob([result.slice(0, at), box, result.slice(end)], { type: video.type })
  }
  return result
}

const PNG = /^.PNG/s
const OTHER_PICTURE = /^(?:\xFF\xD8|RIFF....WEBP|II\*\0|MM\0\*|....ftyp(?:hei|hev|mif|msf|avi))/s
const VIDEO = /^....(?:ftyp|moov|mdat|wide|free|skip)/s

/**
 * Returns a picture or video without the position at which it was taken. Recognises JPEG, PNG, WebP, HEIC, AVIF, TIFF,
 * MP4 and MOV by their content; other files stay unchanged.
 */
export async function removePosition(file: Blob): Promise<Blob> {
  const start = toSearchableText(new Uint8Array(await file.slice(0, 12).arrayBuffer()))
  const isPng = PNG.test(start)
  if (!isPng && !OTHER_PICTURE.test(start))
    return VIDEO.test(start) ? removeVideoPosition(file) : file
  const bytes = new Uint8Array(await file.arrayBuffer())
  if (isPng)
    return new Blob(removePngPosition(bytes), { type: file.type })
  blankPicturePosition(bytes)
  return new Blob([bytes], { type: file.type })
}
