import type { FastifyRequest } from 'fastify'
import { siteinfo } from '@/config/siteinfo'
import { createRateLimiter } from './rateLimiter'

const MB = 1024 * 1024
const HOUR_MS = 3600_000

/**
 * Throws when a user's requests add up to more than 30 MB in an hour, because all data is held in memory. Every request
 * counts at least 1 KB, so eight small ones a second are allowed.
 */
const limitWriting = createRateLimiter(30 * MB, HOUR_MS)
const MIN_REQUEST_SIZE = 1024
/** How many bytes a packet counts for each of its receivers */
const PACKET_SIZE = 256
/** Throws when a user uploads too many bytes as files in a day, so that nobody can fill the disk. */
const limitUploads = createRateLimiter(8 * siteinfo.file_size * MB, 24 * HOUR_MS)

/**
 * Counts a request's size towards the user's limit, and throws when the limit is exceeded. A request whose body has no
 * stated length counts as the largest possible.
 */
export function enforceWrittenBytesLimit({ method, headers, routeOptions }: FastifyRequest, uid: number): void {
  // Confirming messages is always allowed. Otherwise others could use up this user's limit by sending messages.
  if (method === 'GET' || routeOptions.url?.startsWith('/message/receive/'))
    return
  const isFile = headers['content-type']?.startsWith('multipart')
  const longest = isFile ? siteinfo.file_size * MB : MB
  const length = Number(headers['content-length'] ?? (headers['transfer-encoding'] ? longest : 0))
  isFile ? limitUploads(uid, length) : limitWriting(uid, Math.max(MIN_REQUEST_SIZE, length))
}

/**
 * Counts the packets that a request will send to `count` receivers towards the sender's limit; throws when that exceeds
 * the limit.
 */
export const enforcePacketSendingLimit = (uid: number, count: number): void => limitWriting(uid, count * PACKET_SIZE)
