import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { Buffer } from 'node:buffer'
import { createFairQueue } from './fairQueue'
import { createTooFrequentRefusal } from './rateLimiter'
import { findSessionByShopTicket } from './shop/ticket'
import { findSessionByToken } from './world/sessions'
import { bodySizeOf, ensureBelowByteLimit, isUpload } from './writeLimits'

const JSON_TYPE = 'application/json'

const queue = createFairQueue(1, 1)

const findSession = ({ headers }: FastifyRequest) =>
  findSessionByToken(String(headers['access-token'] || headers.authorization)) ?? findSessionByShopTicket(String(headers['x-user-ticket']))

/**
 * Identifies the sender of a request by the user's id, or by IP address when nobody is signed in. Users aren't told
 * apart by IP address, because a whole school may share one.
 */
function senderOf(request: FastifyRequest): string {
  const session = findSession(request)
  return session ? `user ${session.userId}` : request.ip
}

const MB = 1024 * 1024
/** Maximum size of all waiting requests of one sender, which are held in memory */
const MAX_WAITING_BYTES = 10 * MB
const waitingBytes = new Map<string, number>()
/** While more bytes of a sender's responses are unread, and so held in memory, the server creates no more of them. */
const MAX_UNREAD_BYTES = 100 * MB
const unreadBytes = new Map<string, number>()

/** Adds bytes to a sender's sum until the response has been read or the connection closes. */
function countUntilRead(sums: Map<string, number>, sender: string, bytes: number, { raw }: FastifyReply): void {
  const add = (change: number) => {
    const sum = (sums.get(sender) ?? 0) + change
    sum ? sums.set(sender, sum) : sums.delete(sender)
  }
  if (raw.closed)
    return
  add(bytes)
  raw.once('close', () => add(-bytes))
}

/**
 * Counts the size of a request towards its sender's limit until it is answered; throws when that exceeds the limit.
 * Files don't count, because they are written to the disk at once.
 */
function reserveMemory(request: FastifyRequest, reply: FastifyReply): void {
  const length = bodySizeOf(request)
  if (!length || isUpload(request))
    return
  const sender = senderOf(request)
  if ((waitingBytes.get(sender) ?? 0) + length > MAX_WAITING_BYTES)
    throw createTooFrequentRefusal()
  countUntilRead(waitingBytes, sender, length, reply)
}

function countUnreadResponse(request: FastifyRequest, reply: FastifyReply, payload: unknown): void {
  // Files are streams, of which only a small part is in memory.
  if (typeof payload === 'string' || payload instanceof Uint8Array)
    countUntilRead(unreadBytes, senderOf(request), Buffer.byteLength(payload), reply)
}

/**
 * Waits for the sender's turn. Throws if the sender has reached a limit by then. That is checked before the request is
 * parsed, which may take long.
 */
async function waitForTurn(request: FastifyRequest): Promise<void> {
  const sender = senderOf(request)
  await queue(sender, () => {})
  if ((unreadBytes.get(sender) ?? 0) > MAX_UNREAD_BYTES)
    throw createTooFrequentRefusal()
  const session = findSession(request)
  if (session)
    ensureBelowByteLimit(request, session.userId)
}

/**
 * Starts handling simultaneous requests one at a time, with senders taking turns. Otherwise a few hundred quick
 * requests from one sender would delay everybody else for seconds. Parsing JSON is part of the turn, because it can
 * take the longest. A request that waits for something, such as a file, doesn't hold up the next one.
 */
export function queueAllRequestsFairly(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => reserveMemory(request, reply))
  const parseJson = server.getDefaultJsonParser('error', 'error')
  server.addContentTypeParser<string>(JSON_TYPE, { parseAs: 'string' }, (request, text, done) =>
    void waitForTurn(request).then(() => parseJson(request, text, done), done))
  server.addHook('preValidation', async (request) => {
    const hadTurn = request.body !== undefined && request.headers['content-type']?.startsWith(JSON_TYPE)
    if (!hadTurn)
      await waitForTurn(request)
  })
  server.addHook('onSend', async (request, reply, payload) => countUnreadResponse(request, reply, payload))
}
