import type { FastifyRequest } from 'fastify'
import { siteinfo } from '@/config/siteinfo'
import { createRateLimiter, createTooFrequentRefusal, createUsageCounter } from './rateLimiter'

const MB = 1024 * 1024
const HOUR_MS = 3600_000

/**
 * A user whose requests have sent and stored this much within an hour may only read: all data is held in memory. Above
 * the second limit even that is refused, because some GET requests store something, too.
 */
const MAX_BYTES = 30 * MB
const MAX_BYTES_FOR_READING = 2 * MAX_BYTES
const usedBytes = createUsageCounter(HOUR_MS)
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
  if (!isFree(request) && usedBytes.get(uid) >= (request.method === 'GET' ? MAX_BYTES_FOR_READING : MAX_BYTES))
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
    usedBytes.add(uid, isUpload(request) ? MIN_REQUEST_SIZE : Math.max(MIN_REQUEST_SIZE, bodySizeOf(request)))
  return length => usedBytes.add(uid, length)
}
