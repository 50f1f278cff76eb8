/*
 * Signs texts with HMAC-SHA256 and checks such signatures, using one random key that is created at
 * first use and kept in a collection.
 */
import type { Stored } from './collection'
import { Buffer } from 'node:buffer'
import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto'
import { defineCollection } from './collection'

interface Secret extends Stored { text: string }

const secrets = defineCollection<Secret>('secrets')

/** Signs a text with this server's secret key, so that nobody else can forge it. */
export function signText(text: string): string {
  const secret = secrets.get(1) ?? secrets.add({ text: randomBytes(32).toString('hex') })
  return createHmac('sha256', secret.text).update(text).digest('base64url')
}

export function isValidSignature(text: string, signature: string): boolean {
  const [given, expected] = [Buffer.from(signature), Buffer.from(signText(text))]
  // timingSafeEqual throws on buffers of different lengths, so the lengths are compared first and
  // a wrong length just gives false.
  return given.length === expected.length && timingSafeEqual(given, expected)
}
