import type { HttpRequest } from '../sendHttpRequest'
import type { RawResponse } from '../sendMultipartRequest'
import type { WriteOptions } from '../writes/write'
import type { Infer, Schema } from '@/common/schema'
import { tryParseJson } from '@/common/json'
import { tryParseWithSchema } from '@/common/schema'
import { setServerTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/platform'
import { useUser } from '@/store/user'
import { ApiError, isRefusal, MAINTENANCE, NO_CONNECTION, TOKEN_EXPIRED } from '../client'
import { isServerResponse } from '../isServerResponse'
import { sendHttpRequest } from '../sendHttpRequest'
import { writeOnce } from '../writes/writeOnce'
import { getShopTicket, replaceRefusedShopTicket } from './ticket'

/** The body of a successful response from the shop server; other codes than 0 are errors. */
export interface ShopEnvelope<T = unknown> {
  code: 0
  message: string
  data: T
}

export interface ShopOptions extends Omit<HttpRequest, 'header' | 'isJson' | 'idempotencyKey'>, WriteOptions {
  /** A path on the shop server */
  url: string
  /** The schema that validates and types the `data` of the response; without it, `data` is ignored */
  reads?: Schema
  /** Allows a successful response without `data`. Otherwise, the request is rejected. */
  mayBeEmpty?: boolean
  /** Shows no message when the request fails. */
  quiet?: boolean
}

/** Creates the headers that identify the app and its user to the shop server. */
export const createShopHeaders = (ticket: string): Record<string, string> => ({
  'x-app-language': 'zh-CN',
  'x-app-type': String(get_appType()),
  'x-app-version': '1',
  'Authorization': siteinfo.shopAuthorization,
  ...ticket && { 'x-user-ticket': ticket },
})

const isExpired = ({ status, text }: RawResponse) => status >= 300 && Number(tryParseJson<{ code?: unknown }>(text)?.code) === TOKEN_EXPIRED

/**
 * Sends a request with the shop ticket and, if the shop rejects that, once more with a new one. If the shop rejects the
 * new ticket, too, the request fails, but the user stays signed in. On servers without shop tickets, a rejection means
 * that the sign-in has expired.
 */
export async function sendWithShopTicket(sendRequest: (header: Record<string, string>) => Promise<RawResponse>): Promise<RawResponse> {
  const { token } = useUser()
  const ticket = await getShopTicket(token)
  const reply = await sendRequest(createShopHeaders(ticket))
  if (!isExpired(reply))
    return reply
  const newTicket = await replaceRefusedShopTicket(token, ticket)
  const second = await sendRequest(createShopHeaders(newTicket))
  if (!isExpired(second))
    return second
  if (newTicket)
    throw new ApiError(MAINTENANCE, 0)
  emitAppEvent('tokenRefused', token)
  return second
}

async function request({ url, reads, mayBeEmpty, quiet, makes, isDone, ...options }: ShopOptions, token: string, idempotencyKey?: string): Promise<ShopEnvelope> {
  const user = useUser()
  // The request may have waited for an earlier one. If another user has signed in meanwhile, it must not be sent.
  if (user.token !== token)
    throw new ApiError('', 0)
  const reply = await sendWithShopTicket(header => sendHttpRequest({ ...options, url: siteinfo.baseUrlShop + url, header, isJson: true, idempotencyKey }))
    .catch((error: unknown) => Promise.reject(user.token === token && error instanceof ApiError ? error : new ApiError(user.token === token ? NO_CONNECTION : '', 0)))
  if (user.token !== token)
    throw new ApiError('', 0)

  const body = tryParseJson<{ code?: unknown, message?: string, data?: unknown }>(reply.text) ?? {}
  const message = typeof body.message === 'string' ? body.message : ''
  const isOwnResponse = isServerResponse(reply, body)
  if (isOwnResponse && reply.date)
    setServerTime(...reply.date)
  if (reply.status < 200 || reply.status >= 300 || body.code !== 0)
    // The message about an expired sign-in comes with the sign-out.
    throw new ApiError(isExpired(reply) ? '' : message || MAINTENANCE, isOwnResponse ? Number(body.code) || reply.status : 0, body.data)
  const data = reads && tryParseWithSchema(reads, body.data)
  if (reads && data === undefined && !mayBeEmpty)
    throw new ApiError(MAINTENANCE, 0)
  return { code: 0, message, data }
}

/**
 * Sends a request to the shop server. Resolves with the response if the shop reports success; otherwise shows the error
 * and rejects with an `ApiError`.
 */
export function shop<Of extends Schema>(options: ShopOptions & { reads: Of, mayBeEmpty: true }): Promise<ShopEnvelope<Infer<Of> | undefined>>
export function shop<Of extends Schema>(options: ShopOptions & { reads: Of }): Promise<ShopEnvelope<Infer<Of>>>
export function shop(options: ShopOptions & { reads?: undefined }): Promise<ShopEnvelope<undefined>>
export async function shop(options: ShopOptions): Promise<ShopEnvelope> {
  const { token, user } = useUser()
  try {
    return await writeOnce(options, {
      owner: user?.id,
      success: { code: 0, message: '', data: undefined },
      send: idempotencyKey => request(options, token, idempotencyKey),
      isRefusal,
      createCancelledError: () => new ApiError('', 0),
    })
  }
  catch (error) {
    if (!options.quiet && error instanceof ApiError && error.message)
      hint_text(error.message)
    throw error
  }
}
