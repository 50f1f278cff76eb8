import type { Stored } from './collection'
import { Buffer } from 'node:buffer'
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { collection } from './collection'

interface Secret extends Stored { text: string }

const secrets = collection<Secret>('secrets')

/** The world's signature of a text, which nobody outside can make. */
export function sign(text: string): string {
  const secret = secrets.get(1) ?? secrets.add({ text: randomBytes(32).toString('hex') })
  return createHmac('sha256', secret.text).update(text).digest('base64url')
}

export function isSigned(text: string, signature: string): boolean {
  const [given, right] = [Buffer.from(signature), Buffer.from(sign(text))]
  return given.length === right.length && timingSafeEqual(given, right)
}
