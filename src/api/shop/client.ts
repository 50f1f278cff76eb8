import type { Reply } from '../multipart'
import type { Request } from '../send'
import type { WriteOptions } from '../writes/write'
import type { Read, Reader } from '@/common/read'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { heardServerTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/shell'
import { useUser } from '@/store/user'
import { ApiError, EXPIRED, isRefusal, MAINTENANCE, NO_CONNECTION, refusedWith } from '../client'
import { send } from '../send'
import { isWord } from '../word'
import { writeOnce } from '../writes/writeOnce'
import { nextTicket, ticketOf } from './ticket'

/** The body of every reply of the shop; only the number 0 is success. */
export interface ShopEnvelope<T = unknown> {
  code: 0
  message: string
  data: T
}

export interface ShopOptions extends Omit<Request, 'header' | 'isJson' | 'idempotencyKey'>, WriteOptions {
  /** A path of the shop server */
  url: string
  /** Describes `data`; without it nothing is read. */
  reads?: Reader
  /** There may be nothing to answer with: `data` is undefined then. */
  mayBeEmpty?: boolean
  /** No notice when it fails */
  quiet?: boolean
}

/** What the shop knows the app and its user by */
export const shopHeaders = (ticket: string): Record<string, string> => ({
  'x-app-language': 'zh-CN',
  'x-app-type': String(get_appType()),
  'x-app-version': '1',
  'Authorization': siteinfo.shopAuthorization,
  ...ticket && { 'x-user-ticket': ticket },
})

const isExpired = ({ status, text }: Reply) => status >= 300 && Number(readJson<{ code?: unknown }>(text)?.code) === EXPIRED

/**
 * Sends what `work` makes of a ticket. One that has ended is renewed and everything sent again. Who was given a fresh
 * one is signed in, whatever the shop says; only where there are no tickets its refusal means the sign-in.
 */
export async function withTicket(work: (header: Record<string, string>) => Promise<Reply>): Promise<Reply> {
  const { token } = useUser()
  const ticket = await ticketOf(token)
  const reply = await work(shopHeaders(ticket))
  if (!isExpired(reply))
    return reply
  const fresh = await nextTicket(token, ticket)
  const second = await work(shopHeaders(fresh))
  if (!isExpired(second))
    return second
  if (fresh)
    throw new ApiError(MAINTENANCE, 0)
  raise('tokenRefused', token)
  return second
}

async function request({ url, reads, mayBeEmpty, quiet, makes, isDone, ...options }: ShopOptions, token: string, idempotencyKey?: string): Promise<ShopEnvelope> {
  const user = useUser()
  // It may have waited for another answer: never send it in the name of the next user.
  if (user.token !== token)
    throw new ApiError('', 0)
  const reply = await withTicket(header => send({ ...options, url: siteinfo.baseUrlShop + url, header, isJson: true, idempotencyKey }))
    .catch((error: unknown) => Promise.reject(user.token === token && error instanceof ApiError ? error : new ApiError(user.token === token ? NO_CONNECTION : '', 0)))
  if (user.token !== token)
    throw new ApiError('', 0)

  const body = readJson<{ code?: unknown, message?: string, data?: unknown }>(reply.text) ?? {}
  const message = typeof body.message === 'string' ? body.message : ''
  const isOwn = isWord(reply, body)
  if (isOwn && reply.date)
    heardServerTime(...reply.date)
  if (reply.status < 200 || reply.status >= 300 || body.code !== 0)
    throw new ApiError(message || MAINTENANCE, isOwn ? Number(body.code) || reply.status : 0, body.data)
  const data = reads && read(reads, body.data)
  if (reads && data === undefined && !mayBeEmpty)
    throw new ApiError(MAINTENANCE, 0)
  return { code: 0, message, data }
}

/** Resolves when the shop agreed, with what it answered; rejects with an `ApiError` in every other case. */
export function shop<Of extends Reader>(options: ShopOptions & { reads: Of, mayBeEmpty: true }): Promise<ShopEnvelope<Read<Of> | undefined>>
export function shop<Of extends Reader>(options: ShopOptions & { reads: Of }): Promise<ShopEnvelope<Read<Of>>>
export function shop(options: ShopOptions & { reads?: undefined }): Promise<ShopEnvelope<undefined>>
export async function shop(options: ShopOptions): Promise<ShopEnvelope> {
  const { token, user } = useUser()
  try {
    return await writeOnce(options, {
      owner: user?.id,
      success: { code: 0, message: '', data: undefined },
      ask: idempotencyKey => request(options, token, idempotencyKey),
      isRefusal,
      cancelled: () => new ApiError('', 0),
    })
  }
  catch (error) {
    const isWanted = !options.quiet && !refusedWith(error, EXPIRED)
    if (isWanted && error instanceof ApiError && error.message)
      hint_text(error.message)
    throw error
  }
}
