import type { FastifyInstance, FastifyRequest } from 'fastify'
import { parse } from 'node:querystring'
import formbody from '@fastify/formbody'
import { createFairQueue } from './fairQueue'
import { sessionOfTicket } from './shop/ticket'
import { sessionOf } from './world/sessions'

const JSON_TYPE = 'application/json'

const queue = createFairQueue(1, 1)

/** Signed-in users have turns of their own: a whole school may share one address. */
function senderOf({ headers, ip }: FastifyRequest): string {
  const session = sessionOf(String(headers['access-token'] || headers.authorization)) ?? sessionOfTicket(String(headers['x-user-ticket']))
  return session ? `user ${session.userId}` : ip
}

const waitForTurn = async (request: FastifyRequest): Promise<void> => queue(senderOf(request), () => {})

/**
 * Of requests that arrive together one is handled at a time, and their senders take turns. Otherwise a few hundred from one
 * sender, each of them quick, would hold everybody else up for seconds. Reading JSON is part of the turn: it can take the longest.
 */
export function takeTurns(server: FastifyInstance): void {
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
