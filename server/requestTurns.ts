import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { createFairQueue } from './fairQueue'
import { Refusal } from './refusal'
import { findSessionByShopTicket } from './shop/ticket'
import { findSessionByToken } from './world/sessions'

const JSON_TYPE = 'application/json'

const queue = createFairQueue(1, 1)

/**
 * Identifies the sender of a request by the user's id, or by IP address when nobody is signed in. Users aren't told
 * apart by IP address, because a whole school may share one.
 */
function senderOf({ headers, ip }: FastifyRequest): string {
  const session = findSessionByToken(String(headers['access-token'] || headers.authorization)) ?? findSessionByShopTicket(String(headers['x-user-ticket']))
  return session ? `user ${session.userId}` : ip
}

const waitForTurn = async (request: FastifyRequest): Promise<void> => queue(senderOf(request), () => {})

const MB = 1024 * 1024
/** Maximum size of all waiting requests of one sender, which are held in memory */
const MAX_WAITING_BYTES = 10 * MB
const waitingBytes = new Map<string, number>()

/**
 * Counts the size of a request towards its sender's limit until it is answered; throws when that exceeds the limit.
 * Files don't count, because they are written to the disk at once. A request without a length counts as 1 MB, the
 * largest possible.
 */
function reserveMemory(request: FastifyRequest, reply: FastifyReply): void {
  const { headers } = request
  const length = Number(headers['content-length'] ?? (headers['transfer-encoding'] ? MB : 0))
  if (!length || headers['content-type']?.startsWith('multipart'))
    return
  const sender = senderOf(request)
  const add = (bytes: number) => {
    const sum = (waitingBytes.get(sender) ?? 0) + bytes
    sum ? waitingBytes.set(sender, sum) : waitingBytes.delete(sender)
  }
  if ((waitingBytes.get(sender) ?? 0) + length > MAX_WAITING_BYTES)
    throw new Refusal('操作过于频繁，请稍后再试')
  add(length)
  reply.raw.once('close', () => add(-length))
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
}
