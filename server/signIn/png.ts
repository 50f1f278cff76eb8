import { Buffer } from 'node:buffer'
import { promisify } from 'node:util'
import { crc32, deflate } from 'node:zlib'

/** Compresses in another thread, because this takes long and would block the server. */
const compressAsync = promisify<Uint8Array, { level: number }, Buffer>(deflate)

const SIGNATURE = Buffer.from([0x89, 0x50, 0x4E, 0x47, 0x0D, 0x0A, 0x1A, 0x0A])
/** The bytes of the PNG header that describe the format: 8 bits per channel, with alpha */
const FORMAT = [8, 6, 0, 0, 0]

function createChunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const frame = Buffer.alloc(body.length + 8)
  frame.writeUInt32BE(data.length)
  body.copy(frame, 4)
  frame.writeUInt32BE(crc32(body), body.length + 4)
  return frame
}

/** Encodes pixels (red, green, blue, alpha) as a PNG file. */
export async function encodePng(pixels: Uint8Array, width: number, height: number): Promise<Buffer> {
  const header = Buffer.alloc(13)
  header.writeUInt32BE(width)
  header.writeUInt32BE(height, 4)
  header.set(FORMAT, 8)

  const rowBytes = width * 4
  const rows = Buffer.alloc((rowBytes + 1) * height)
  for (let row = 0; row < height; row++)
    rows.set(pixels.subarray(row * rowBytes, (row + 1) * rowBytes), row * (rowBytes + 1) + 1)
  return Buffer.concat([SIGNATURE, createChunk('IHDR', header), createChunk('IDAT', await compressAsync(rows, { level: 4 })), createChunk('IEND', Buffer.alloc(0))])
}
