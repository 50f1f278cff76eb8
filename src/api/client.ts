import type { HttpRequest } from './send'
import type { RawResponse } from './sendFiles'
import type { WriteOptions } from './writes/write'
import type { Infer, Schema } from '@/common/schema'
import type { ApiEnvelope } from '@/wire/envelope'
import { BLOCKED_BY_PEER } from '@/common/messageRefusals'
import { parse as readBy } from '@/common/schema'
import { setServerTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/platform'
import { getItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { isServerResponse } from './isServerResponse'
import { send } from './send'
import { isKnownEndpoint, rememberEndpoint } from './supportedEndpoints'
import { writeOnce } from './writes/writeOnce'

export interface AjaxOptions extends HttpRequest, WriteOptions {
  /** A path on the main server, or a full URL */
  url: string
  needToken?: boolean
  /** Replaces the signed-in user's token */
  token?: string
  /** Describes, validates and types the `data` of the response. */
  reads?: Schema
  /** Shows no message when the request fails. */
  quiet?: boolean
  /** Shows no message when the connection is lost, because the caller retries. Refusals are still shown. */
  callerRetries?: boolean
  /** The response may lack `data`, which is undefined then. Otherwise reading missing data throws. */
  mayBeEmpty?: boolean
  /** Not every server has this endpoint: a 404 counts as a refusal unless the endpoint has answered before. */
  isOptionalEndpoint?: boolean
}

export const NOT_FOUND = 404

/** A failed request. The server's code, or 0 without a response, is private: use the functions below. */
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
/** Whether no response came from the server itself. It may have carried out the request all the same. */
export const isUnanswered = (error: unknown): boolean => error instanceof ApiError && !isRefusal(error)

/** Whether the server says that the requested record doesn't exist */
export const isRecordMissing = (request: Promise<{ data: unknown }>): Promise<boolean> =>
  request.then(({ data }) => !data, isRefusal)

export const NO_CONNECTION = '网络连接失败，请稍后重试'
export const MAINTENANCE = '系统维护中...'
/** The code for an expired token */
export const TOKEN_EXPIRED = 401

const createHeaders = ({ header, needToken }: AjaxOptions, token: string): Record<string, string> => ({
  ...header,
  'x-app-language': 'zh-CN',
  'x-app-type': String(get_appType()),
  'x-app-version': '1',
  ...needToken && { 'access-token': token },
})

/** Numeric fields beside `data` */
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
  /** Whether the user has signed out since: the response must not reach the next user. */
  const isObsolete = () => asUser && user.token !== token
  // The request may have waited for an earlier one. If another user has signed in meanwhile, it must not be sent.
  if (isObsolete())
    throw new ApiError('', 0)

  let reply: RawResponse
  try {
    const url = /^https?:\/\//.test(options.url) ? options.url : siteinfo.baseUrl + options.url
    reply = await send({ ...options, url, header: createHeaders(options, token), idempotencyKey })
  }
  catch {
    throw new ApiError(isObsolete() || options.signal?.aborted ? '' : NO_CONNECTION, 0)
  }
  if (isObsolete())
    throw new ApiError('', 0)

  const body = parseBody(reply.text, options.reads)
  const answered = reply.status >= 200 && reply.status < 300
  if (!isServerResponse(reply, body)) {
    const isUnknown = options.isOptionalEndpoint && reply.status === NOT_FOUND && !isKnownEndpoint(options.url)
    throw new ApiError(body?.message || MAINTENANCE, isUnknown ? NOT_FOUND : 0)
  }
  if (options.isOptionalEndpoint && reply.status !== NOT_FOUND)
    rememberEndpoint(options.url)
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
  if (!answered && Number(body?.code) === TOKEN_EXPIRED && options.needToken)
    emitAppEvent('tokenRefused', token)
  throw new ApiError(body?.message || MAINTENANCE, Number(body?.code) || reply.status, body?.data)
}

/** Shows why a request failed, then rethrows the error. */
function reportFailure(error: unknown, { quiet, callerRetries }: AjaxOptions): never {
  const isVisible = !quiet && !(callerRetries && isUnanswered(error)) && !isRefusedWith(error, TOKEN_EXPIRED)
  const message = error instanceof ApiError ? error.message : ''
  if (isVisible && message && (message !== BLOCKED_BY_PEER || getItem('isBlackTipShow')))
    hint_text(message)
  throw error
}

/**
 * Sends a request. Resolves with the response when the server reports success, otherwise rejects with an `ApiError`. So
 * does reading `data` that didn't come.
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
      cancelled: () => new ApiError('', 0),
    })
  }
  catch (error) {
    return reportFailure(error, options)
  }
}
