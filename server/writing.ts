import type { FastifyRequest } from 'fastify'
import { siteinfo } from '@/config/siteinfo'
import { allowance } from './allowance'

const MB = 1024 * 1024
const HOUR_MS = 3600_000

/** Texts of thousands of pages, or eight requests a second: more would fill the world, which lives in memory. */
const mayWrite = allowance(30 * MB, HOUR_MS)
const LEAST = 1024
/** What is kept for each person who receives a packet */
const PACKET = 256
/** Files lie on the disk, which is everybody's. */
const mayUpload = allowance(8 * siteinfo.file_size * MB, 24 * HOUR_MS)

/** Counts what a user writes, before it is carried out. What doesn't say how long it is counts as the longest. */
export function charge({ method, headers, routeOptions }: FastifyRequest, uid: number): void {
  // What others write must cost nobody his own words: a message that can't be confirmed can't be read.
  if (method === 'GET' || routeOptions.url?.startsWith('/message/receive/'))
    return
  const isFile = headers['content-type']?.startsWith('multipart')
  const longest = isFile ? siteinfo.file_size * MB : MB
  const length = Number(headers['content-length'] ?? (headers['transfer-encoding'] ? longest : 0))
  isFile ? mayUpload(uid, length) : mayWrite(uid, Math.max(LEAST, length))
}

/** Counts the packets that one request leaves with many people, before it is carried out. */
export const chargeReceivers = (uid: number, count: number): void => mayWrite(uid, count * PACKET)
