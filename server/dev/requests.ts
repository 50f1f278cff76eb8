import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify'
import { Readable } from 'node:stream'
import { now } from '../clock'
import { FROM_WEBHOOK_HEADER } from '../messaging/webhook'

export interface RecordedRequest {
  method: string
  path: string
  query: unknown
  body: unknown
  headers: FastifyRequest['headers']
  time: number
  /** Whether the server has finished the request, even if the app had stopped waiting for the response */
  answered?: boolean
}

export interface Fault {
  /** The fault applies to the next `times` requests whose path starts with `path`. */
  path: string
  times: number
  /**
   * What the fault does to a request: "refuse" responds with an error, "slow" delays it, "drop" ignores it, and "lose"
   * carries it out but breaks off the response.
   */
  mode: 'refuse' | 'drop' | 'slow' | 'lose'
  code?: number
  message?: string
  ms?: number
}

const MAX_RECORDED = 2000
/**
 * Maximum size of the bodies of all recorded requests together, in bytes; the oldest requests are deleted first. A body
 * of unknown length counts as `MAX_BODY_SIZE`.
 */
const MAX_TOTAL_SIZE = 8 * 1024 * 1024
const MAX_BODY_SIZE = 1024 * 1024
const PANEL_PATH = '/dev'

/** The app's last requests, latest last, and the faults to simulate for its next ones */
export const recordedRequests: RecordedRequest[] = []
export const faults: Fault[] = []

/**
 * Paths of requests with payment passwords, codes or card numbers, which are recorded without their parameters and body
 */
const CONFIDENTIAL = /^\/(?:code|ankCard|fastPay|aliPay|coupon\/exchangeCoupon|redPacket\/sendRedPacket|kvt\/payGoodsOrder|kvt\/authCodeLogin|qnlt\/user\/validateTrainAccount|imUserGiftInfo\/userRecharge|imUserAccount\/imGfWithdraw)\b/
const isConfidential = (path: string) => CONFIDENTIAL.test(path)

const sizeOf = ({ body, headers }: RecordedRequest) => body ? Number(headers['content-length'] ?? MAX_BODY_SIZE) : 0

function recordRequest(entry: RecordedRequest): void {
  recordedRequests.push(entry)
  let totalSize = recordedRequests.reduce((sum, one) => sum + sizeOf(one), 0)
  while (recordedRequests.length > MAX_RECORDED || totalSize > MAX_TOTAL_SIZE)
    totalSize -= sizeOf(recordedRequests.shift()!)
}

const pathOf = (request: FastifyRequest) => request.url.split('?')[0]

/**
 * Whether a request is for the `/dev` panel. Checks the matched route, because a URL can be written in several ways.
 */
const isPanelRequest = (request: FastifyRequest) => !!request.routeOptions.url?.startsWith(PANEL_PATH)

const LOCAL = /^(?:localhost|127\.0\.0\.1|\[::1\])(?::\d+)?$/

/** Headers that proxies add. A request through a proxy seems to come from this machine, but may come from anywhere. */
const FORWARDED = /^(?:x-forwarded-.+|x-real-ip|forwarded|via)$/

/**
 * Whether a request may use the panel. Rejects other websites in the developer's browser, domain names that point to
 * this machine, proxies, and requests caused by robots' webhooks. Links to the panel are allowed.
 */
function mayUsePanel({ method, headers }: FastifyRequest): boolean {
  const { host = '', origin, 'sec-fetch-site': fetchSite = 'none', 'sec-fetch-dest': destination } = headers
  const isLink = method === 'GET' && destination === 'document'
  const isFromOutside = FROM_WEBHOOK_HEADER in headers || Object.keys(headers).some(name => FORWARDED.test(name))
  return !isFromOutside && LOCAL.test(host) && (!origin || origin === `http://${host}`) && (isLink || fetchSite === 'none' || fetchSite === 'same-origin')
}

/**
 * Creates a response body that breaks off after its first byte. It also replaces empty bodies: without a byte the
 * response would count as complete.
 */
function createBrokenResponse(): Readable {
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

async function simulateFault({ mode, code = 500, message = '', ms = 1000 }: Fault, reply: FastifyReply) {
  if (mode === 'slow') {
    await new Promise(resolve => setTimeout(resolve, ms))
    return
  }
  if (mode === 'refuse')
    return reply.code(code === 401 ? 401 : 200).send({ code, message })
  // "drop": sends the headers before closing the connection. Without any response, browsers repeat the request by
  // themselves.
  reply.hijack()
  reply.raw.writeHead(200, { 'content-length': 1 }).flushHeaders()
  reply.raw.socket!.end()
}

/** Rejects requests to the `/dev` panel from other websites and other machines. */
export function protectPanel(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => {
    if (isPanelRequest(request) && !mayUsePanel(request))
      return reply.code(403).send({ code: 403, message: '' })
  })
}

/** Records the app's requests, and simulates the faults that were chosen in the `/dev` panel. */
export function recordRequestsAndSimulateFaults(server: FastifyInstance): void {
  const entries = new WeakMap<FastifyRequest, RecordedRequest>()
  const requestsToBreakOff = new WeakSet<FastifyRequest>()
  server.addHook('onSend', async (request, reply, payload) => {
    const entry = entries.get(request)
    if (entry)
      entry.answered = true
    if (!requestsToBreakOff.has(request))
      return payload
    reply.removeHeader('content-length')
    return createBrokenResponse()
  })
  server.addHook('preHandler', async (request, reply) => {
    const path = pathOf(request)
    if (isPanelRequest(request))
      return
    if (!request.is404) {
      const { method, query, body, headers } = request
      const entry: RecordedRequest = isConfidential(path)
        ? { method, path: request.routeOptions.url!, query: {}, body: {}, headers, time: now() }
        : { method, path, query, body, headers, time: now() }
      entries.set(request, entry)
      recordRequest(entry)
    }
    const fault = faults.find(one => path.startsWith(one.path))
    if (!fault)
      return
    fault.times--
    if (fault.times <= 0)
      faults.splice(faults.indexOf(fault), 1)
    if (fault.mode === 'lose')
      return void requestsToBreakOff.add(request)
    return simulateFault(fault, reply)
  })
}
