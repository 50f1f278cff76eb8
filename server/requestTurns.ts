import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { parse } from 'node:querystring'
import formbody from '@fastify/formbody'
import { createFairQueue } from './fairQueue'
import { Refusal } from './refusal'
import { findSessionByTicket } from './shop/ticket'
import { findSession } from './world/sessions'

const JSON_TYPE = 'application/json'

const queue = createFairQueue(1, 1)

/** Signed-in users have turns of their own: a whole school may share one address. */
function senderOf({ headers, ip }: FastifyRequest): string {
  const session = findSession(String(headers['access-token'] || headers.authorization)) ?? findSessionByTicket(String(headers['x-user-ticket']))
  return session ? `user ${session.userId}` : ip
}

const waitForTurn = async (request: FastifyRequest): Promise<void> => queue(senderOf(request), () => {})

const MB = 1024 * 1024
/** What one sender's requests may hold in memory while they wait for their turns */
const MAX_WAITING_BYTES = 10 * MB
const waitingBytes = new Map<string, number>()

/** Counts what a request brings until it is answered. Files go to the disk at once; what doesn't say how long it is counts as the longest. */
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
 * Of requests that arrive together one is handled at a time, and their senders take turns. Otherwise a few hundred from one
 * sender, each of them quick, would hold everybody else up for seconds. Reading JSON is part of the turn: it can take the longest.
 */
export function takeTurns(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => reserveMemory(request, reply))
  const parseJson = server.getDefaultJsonParser('error', 'error')
  server.addContentTypeParser<string>(JSON_TYPE, { parseAs: 'string' }, (request, text, done) =>
    void waitForTurn(request).then(() => parseJson(request, text, done), done))
  // Reads a thousand fields at most.
  server.register(formbody, { parser: text => parse(text) })
  server.addHook('preValidation', async (request) => {
    const hadTurn = request.body !== undefined && request.headers['content-type']?.startsWith(JSON_TYPE)
    if (!hadTurn)
      await waitForTurn(request)
  })
}
