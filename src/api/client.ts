import type { HttpRequest } from './sendHttpRequest'
import type { RawResponse } from './sendMultipartRequest'
import type { WriteOptions } from './writes/write'
import type { Infer, Schema } from '@/common/schema'
import type { ApiEnvelope } from '@/wire/envelope'
import { BLOCKED_BY_PEER } from '@/common/messageRefusals'
import { tryParseWithSchema as readBy } from '@/common/schema'
import { setServerTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/platform'
import { getItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { hasEndpointAnswered, markEndpointAnswered } from './answeringEndpoints'
import { isServerResponse } from './isServerResponse'
import { sendHttpRequest } from './sendHttpRequest'
import { writeOnce } from './writes/writeOnce'

export interface AjaxOptions extends HttpRequest, WriteOptions {
  /** A path on the main server, or a full URL */
  url: string
  needToken?: boolean
  /** A token to send instead of the signed-in user's */
  token?: string
  /** The schema that validates and types the `data` of the response */
  reads?: Schema
  /** Shows no message when the request fails. */
  quiet?: boolean
  /** Shows no message when the connection is lost, because the caller retries. Refusals are still shown. */
  callerRetries?: boolean
  /** Allows a successful response without `data`. Otherwise, reading the missing `data` throws an error. */
  mayBeEmpty?: boolean
  /**
   * For an endpoint that not every server has. A 404 page then means that it is missing, which counts as a refusal. If
   * the endpoint has answered before, the page must come from a proxy and doesn't count.
   */
  isOptionalEndpoint?: boolean
}

export const NOT_FOUND = 404

/**
 * A failed request. The server's code, or 0 without a response, is private: use `isRefusal`, `isRefusedWith` and
 * `isNoResponseError`.
 */
export class ApiError extends Error {
  readonly #code: number
  constructor(message: string, code: number, readonly data?: unknown) {
    super(message)
    this.name = 'ApiError'
    this.#code = code
  }

  /** Whether the server itself refused the request, so that retrying is useless */
  static isRefusal = (error: unknown): error is ApiError => error instanceof ApiError && error.#code !== 0
  /** Whether the server refused the request with this code */
  static isRefusedWith = (error: unknown, code: number): error is ApiError => ApiError.isRefusal(error) && error.#code === code
}

export const { isRefusal, isRefusedWith } = ApiError
/** Whether a request failed without a response from the server itself, which may have carried it out all the same */
export const isNoResponseError = (error: unknown): boolean => error instanceof ApiError && !isRefusal(error)

/**
 * Waits for the request that fetches a record. Returns whether the server has no such record: it refused the request,
 * or returned no data.
 */
export const checkRecordMissing = (lookup: Promise<{ data: unknown }>): Promise<boolean> =>
  lookup.then(({ data }) => !data, isRefusal)

export const NO_CONNECTION = '网络连接失败，请稍后重试'
export const MAINTENANCE = '系统维护中...'
export const TOKEN_EXPIRED = 401

const createHeaders = ({ header, needToken }: AjaxOptions, token: string): Record<string, string> => ({
  ...header,
  'x-app-language': 'zh-CN',
  'x-app-type': String(get_appType()),
  'x-app-version': '1',
  ...needToken && { 'access-token': token },
})

/** Fields of a response, beside `data`, that some servers send as texts and the app needs as numbers */
const ENVELOPE_NUMBERS = ['timestamp', 'countPage']

function parseBody(text: string, reads?: Schema): Partial<ApiEnvelope> | undefined {
  try {
    const body = JSON.parse(text)
    if (body === null || typeof body !== 'object')
      return {}
    if ('data' in body)
      body.data = reads ? readBy(reads, body.data) : body.data ?? undefined
    ENVELOPE_NUMBERS.filter(name => name in body).forEach(name => body[name] = Number(body[name]))
    return body
  }
  catch {
    return text ? {} : undefined
  }
}

async function request(options: AjaxOptions, ownToken: string, idempotencyKey = options.idempotencyKey): Promise<ApiEnvelope> {
  const user = useUser()
  const asUser = options.needToken && options.token === undefined
  const token = options.token ?? ownToken
  /** Whether the user who sent the request has signed out. The next user must not get the response. */
  const isObsolete = () => asUser && user.token !== token
  // The request may have waited for an earlier one. If another user has signed in meanwhile, it must not be sent.
  if (isObsolete())
    throw new ApiError('', 0)

  let reply: RawResponse
  try {
    const url = /^https?:\/\//.test(options.url) ? options.url : siteinfo.baseUrl + options.url
    reply = await sendHttpRequest({ ...options, url, header: createHeaders(options, token), idempotencyKey })
  }
  catch {
    throw new ApiError(isObsolete() || options.signal?.aborted ? '' : NO_CONNECTION, 0)
  }
  if (isObsolete())
    throw new ApiError('', 0)

  const body = parseBody(reply.text, options.reads)
  const answered = reply.status >= 200 && reply.status < 300
  if (!isServerResponse(reply, body)) {
    const isUnknown = options.isOptionalEndpoint && reply.status === NOT_FOUND && !hasEndpointAnswered(options.url)
    throw new ApiError(body?.message || MAINTENANCE, isUnknown ? NOT_FOUND : 0)
  }
  if (options.isOptionalEndpoint && reply.status !== NOT_FOUND)
    markEndpointAnswered(options.url)
  if (reply.date)
    setServerTime(...reply.date)
  if (answered && (!body || Number(body.code) === 200)) {
    const envelope: ApiEnvelope = { message: '', ...body, code: 200, data: body?.data }
    if (envelope.data !== undefined || options.mayBeEmpty)
      return envelope
    const missingData = new ApiError(MAINTENANCE, 0)
    if (options.makes && options.reads)
      throw missingData
    return Object.defineProperty(envelope, 'data', { enumerable: false, get: () => reportFailure(missingData, options) })
  }
  const isSignInExpired = !answered && Number(body?.code) === TOKEN_EXPIRED && options.needToken
  if (isSignInExpired)
    emitAppEvent('tokenRefused', token)
  // The message about an expired sign-in comes with the sign-out.
  throw new ApiError(isSignInExpired ? '' : body?.message || MAINTENANCE, Number(body?.code) || reply.status, body?.data)
}

/** Shows why a request failed, unless its options prevent that, then rethrows the error. */
function reportFailure(error: unknown, { quiet, callerRetries }: AjaxOptions): never {
  const isVisible = !quiet && !(callerRetries && isNoResponseError(error))
  const message = error instanceof ApiError ? error.message : ''
  if (isVisible && message && (message !== BLOCKED_BY_PEER || getItem('isBlackTipShow')))
    hint_text(message)
  throw error
}

/**
 * Sends a request to the main server. Resolves with the response if the server reports success; otherwise shows the
 * error and rejects with an `ApiError`. Reading `data` that is missing from the response throws one, too.
 */
export function ajax<Of extends Schema>(options: AjaxOptions & { reads: Of, mayBeEmpty: true }): Promise<ApiEnvelope<Infer<Of> | undefined>>
export function ajax<Of extends Schema>(options: AjaxOptions & { reads: Of }): Promise<ApiEnvelope<Infer<Of>>>
export function ajax<T = unknown>(options: AjaxOptions & { mayBeEmpty: true }): Promise<ApiEnvelope<T | undefined>>
export function ajax<T = unknown>(options: AjaxOptions & { mayBeEmpty?: false }): Promise<ApiEnvelope<T>>
export async function ajax(options: AjaxOptions): Promise<ApiEnvelope> {
  const { token, user } = useUser()
  try {
    return await writeOnce(options, {
      owner: options.needToken ? user?.id : undefined,
      success: { code: 200, message: '', data: undefined },
      send: idempotencyKey => request(options, token, idempotencyKey),
      isRefusal,
      createCancelledError: () => new ApiError('', 0),
    })
  }
  catch (error) {
    return reportFailure(error, options)
  }
}
