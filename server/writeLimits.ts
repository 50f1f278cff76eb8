import type { FastifyRequest } from 'fastify'
import { siteinfo } from '@/config/siteinfo'
import { createRateLimiter, createTooFrequentRefusal, createUsageCounter } from './rateLimiter'

const MB = 1024 * 1024
const HOUR_MS = 3600_000

/**
 * A user whose requests have sent and stored this much within an hour or a day may only read: all data is held in
 * memory. An evening of busy chats takes 7 MB an hour. At twice these limits even reading is refused, because some GET
 * requests store something, too.
 */
const BYTE_LIMITS = [
  { maxBytes: 30 * MB, usedBytes: createUsageCounter(HOUR_MS) },
  { maxBytes: 100 * MB, usedBytes: createUsageCounter(24 * HOUR_MS) },
]
const addUsedBytes = (uid: number, bytes: number): void => BYTE_LIMITS.forEach(({ usedBytes }) => usedBytes.add(uid, bytes))

/** What a request that writes counts at least */
const MIN_REQUEST_SIZE = 1024
/** Throws when a user uploads too many bytes as files in a day, so that nobody can fill the disk. */
const limitUploads = createRateLimiter(8 * siteinfo.file_size * MB, 24 * HOUR_MS)

export const isUpload = ({ headers }: FastifyRequest) => !!headers['content-type']?.startsWith('multipart')

/** The size of a request's body. Without a stated length, it counts as the largest possible. */
export function bodySizeOf(request: FastifyRequest): number {
  const { 'content-length': length, 'transfer-encoding': encoding } = request.headers
  return Number(length ?? (encoding ? (isUpload(request) ? siteinfo.file_size : 1) * MB : 0))
}

/** Confirming messages is free. Otherwise others could use up a user's limit by sending messages. */
const isFree = (request: FastifyRequest) => !!request.routeOptions.url?.startsWith('/message/receive/') && bodySizeOf(request) <= MIN_REQUEST_SIZE

/**
 * Throws if a user has reached the limit. Called before a request is handled, never in the middle, when money may be
 * half moved.
 */
export function ensureBelowByteLimit(request: FastifyRequest, uid: number): void {
  const factor = request.method === 'GET' ? 2 : 1
  if (!isFree(request) && BYTE_LIMITS.some(({ maxBytes, usedBytes }) => usedBytes.get(uid) >= maxBytes * factor))
    throw createTooFrequentRefusal()
}

/**
 * Charges a user for the size of a request, and returns the function that charges for what it stores, to be passed to
 * `writeListener.run`. Throws if the user has reached a limit.
 */
export function chargeForRequest(request: FastifyRequest, uid: number): (length: number) => void {
  if (isFree(request))
    return () => {}
  ensureBelowByteLimit(request, uid)
  if (isUpload(request))
    limitUploads(uid, bodySizeOf(request))
  if (request.method !== 'GET')
    addUsedBytes(uid, isUpload(request) ? MIN_REQUEST_SIZE : Math.max(MIN_REQUEST_SIZE, bodySizeOf(request)))
  return length => addUsedBytes(uid, length)
}
