import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { Readable } from 'node:stream'
import { now } from '../clock'
import { FROM_WEBHOOK } from '../messaging/webhook'

export interface Received {
  method: string
  path: string
  query: unknown
  body: unknown
  headers: FastifyRequest['headers']
  time: number
  /** The server has dealt with it, even if the app no longer waits for the answer. */
  answered?: boolean
}

export interface Fault {
  /** Requests whose path begins so, the next `times` of them */
  path: string
  times: number
  /** "drop" takes no notice of the request, "lose" carries it out and loses the answer. */
  mode: 'refuse' | 'drop' | 'slow' | 'lose'
  code?: number
  message?: string
  ms?: number
}

const KEPT = 2000
/** What all bodies may weigh together; one of unknown length counts as the longest that is read. */
const HEAVIEST = 8 * 1024 * 1024
const LONGEST = 1024 * 1024
const OWN = '/dev'

/** What the app asked, newest last, and the faults that wait for it */
export const received: Received[] = []
export const faults: Fault[] = []

/** What proves who pays, and with what, is kept nowhere. */
const CONFIDENTIAL = /^\/(?:code|ankCard|fastPay|aliPay|coupon\/exchangeCoupon|redPacket\/sendRedPacket|imUserGiftInfo\/userRecharge|imUserAccount\/imGfWithdraw)\b/
const isConfidential = (path: string) => CONFIDENTIAL.test(path)

const weightOf = ({ body, headers }: Received) => body ? Number(headers['content-length'] ?? LONGEST) : 0

function remember(entry: Received): void {
  received.push(entry)
  let weight = received.reduce((sum, one) => sum + weightOf(one), 0)
  while (received.length > KEPT || weight > HEAVIEST)
    weight -= weightOf(received.shift()!)
}

const pathOf = (request: FastifyRequest) => request.url.split('?')[0]

/** As the router has read it: an address can be written in many ways. */
const isOwn = (request: FastifyRequest) => !!request.routeOptions.url?.startsWith(OWN)

const LOCAL = /^(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?$/

/** A proxy speaks to this server from this machine, whoever speaks to the proxy. */
const FORWARDED = /^(?:x-forwarded-.+|x-real-ip|forwarded|via)$/

/**
 * Other pages in the developer's browser have no business here, nor has one whose own name leads to this machine,
 * nor what a user's robot makes the server ask. A link to the panel may stand anywhere.
 */
function isWelcome({ method, headers }: FastifyRequest): boolean {
  const { host = '', origin, 'sec-fetch-site': site = 'none', 'sec-fetch-dest': kind } = headers
  const isLink = method === 'GET' && kind === 'document'
  const isFromOutside = FROM_WEBHOOK in headers || Object.keys(headers).some(name => FORWARDED.test(name))
  return !isFromOutside && LOCAL.test(host) && (!origin || origin === `http://${host}`) && (isLink || site === 'none' || site === 'same-origin')
}

/** Begins an answer and breaks off. What has no body would take beginnings without end: it gets one. */
function breakOff(): Readable {
  let hasBegun = false
  return new Readable({
    read() {
      if (hasBegun)
        return
      hasBegun = true
      this.push('{')
      setImmediate(() => this.destroy(new Error('lost on purpose')))
    },
  })
}

async function strike({ mode, code = 500, message = '', ms = 1000 }: Fault, reply: FastifyReply) {
  if (mode === 'slow') {
    await new Promise(resolve => setTimeout(resolve, ms))
    return
  }
  if (mode === 'refuse')
    return reply.code(code === 401 ? 401 : 200).send({ code, message })
  // The answer begins before the connection breaks: otherwise browsers send the request again by themselves.
  reply.hijack()
  reply.raw.writeHead(200, { 'content-length': 1 }).flushHeaders()
  reply.raw.socket!.end()
}

export function watchRequests(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => {
    if (isOwn(request) && !isWelcome(request))
      return reply.code(403).send({ code: 403, message: '' })
  })
  const known = new WeakMap<FastifyRequest, Received>()
  const lost = new WeakSet<FastifyRequest>()
  server.addHook('onSend', async (request, reply, payload) => {
    const entry = known.get(request)
    if (entry)
      entry.answered = true
    if (!lost.has(request))
      return payload
    reply.removeHeader('content-length')
    return breakOff()
  })
  server.addHook('preHandler', async (request, reply) => {
    const path = pathOf(request)
    if (isOwn(request))
      return
    if (!request.is404) {
      const { method, query, body, headers } = request
      const entry: Received = isConfidential(path)
        ? { method, path: request.routeOptions.url!, query: {}, body: {}, headers, time: now() }
        : { method, path, query, body, headers, time: now() }
      known.set(request, entry)
      remember(entry)
    }
    const fault = faults.find(one => path.startsWith(one.path))
    if (!fault)
      return
    fault.times--
    if (fault.times <= 0)
      faults.splice(faults.indexOf(fault), 1)
    if (fault.mode === 'lose')
      return void lost.add(request)
    return strike(fault, reply)
  })
}
