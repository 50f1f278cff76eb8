import type { Reply } from '../multipart'
import type { Request } from '../send'
import type { Read, Reader } from '@/common/read'
import { uniqueName } from '@/common/ids'
import { readJson } from '@/common/json'
import { read } from '@/common/read'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/shell'
import { useUser } from '@/store/user'
import { ApiError, EXPIRED, MAINTENANCE, NO_CONNECTION, refusedWith } from '../client'
import { send } from '../send'
import { isWord } from '../word'
import { nextTicket, ticketOf } from './ticket'

/** The body of every reply of the shop; only the number 0 is success. */
export interface ShopEnvelope<T = unknown> {
  code: 0
  message: string
  data: T
}

export interface ShopOptions extends Omit<Request, 'header' | 'isJson'> {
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

/** Resolves when the shop agreed, with what it answered; rejects with an `ApiError` in every other case. */
export function shop<Of extends Reader>(options: ShopOptions & { reads: Of, mayBeEmpty: true }): Promise<ShopEnvelope<Read<Of> | undefined>>
export function shop<Of extends Reader>(options: ShopOptions & { reads: Of }): Promise<ShopEnvelope<Read<Of>>>
export function shop(options: ShopOptions & { reads?: undefined }): Promise<ShopEnvelope<undefined>>
export async function shop({ url, reads, mayBeEmpty, quiet, ...request }: ShopOptions): Promise<ShopEnvelope> {
  const user = useUser()
  const { token } = user
  const fail = (error: ApiError): never => {
    // What was asked for a user who has signed out meanwhile concerns nobody any more.
    if (!quiet && user.token === token)
      hint_text(error.message)
    throw error
  }

  const reply = await withTicket(header => send({ ...request, url: siteinfo.baseUrlShop + url, header, isJson: true }))
    .catch((error: unknown) => refusedWith(error, EXPIRED) ? Promise.reject(error) : fail(error instanceof ApiError ? error : new ApiError(NO_CONNECTION, 0)))
  if (user.token !== token)
    throw new ApiError('', 0)

  const body = readJson<{ code?: unknown, message?: string, data?: unknown }>(reply.text) ?? {}
  const message = typeof body.message === 'string' ? body.message : ''
  if (isExpired(reply))
    throw new ApiError(message, EXPIRED)
  if (reply.status < 200 || reply.status >= 300 || body.code !== 0)
    return fail(new ApiError(message || MAINTENANCE, isWord(reply, body) ? Number(body.code) || reply.status : 0, body.data))
  const data = reads && read(reads, body.data)
  if (reads && data === undefined && !mayBeEmpty)
    return fail(new ApiError(MAINTENANCE, 0))
  return { code: 0, message, data }
}

/** Sets how something is. Once more does no harm; but after it was undone it is meant anew, and never a repetition. */
export const set = (url: string, data: object, params?: Record<string, unknown>) =>
  shop({ url, method: 'post', data, params, number: uniqueName() })
