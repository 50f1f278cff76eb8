import type { Reply } from './multipart'
import type { Request } from './send'
import type { WriteOptions } from './writes/write'
import type { Read, Reader } from '@/common/read'
import type { ApiEnvelope } from '@/wire/envelope'
import { read as readBy } from '@/common/read'
import { BLOCKED_BY_PEER } from '@/common/refusals'
import { heardServerTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { get_appType } from '@/platform/shell'
import { getItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { hasAnswered, rememberAnswered } from './answeredAddresses'
import { send } from './send'
import { isWord } from './word'
import { writeOnce } from './writes/writeOnce'

export interface AjaxOptions extends Request, WriteOptions {
  /** A path of the main server, or a whole address */
  url: string
  needToken?: boolean
  /** Sent in place of the signed-in user's */
  token?: string
  /** Describes `data`: what comes is read by it, and typed after it. */
  reads?: Reader
  /** A background call: no notice when it fails */
  quiet?: boolean
  /** The caller tries again by itself: a lost connection isn't told to the user, a refusal is. */
  patient?: boolean
  /** There may be nothing to answer with: `data` is undefined then. Otherwise reading data that didn't come fails. */
  mayBeEmpty?: boolean
  /** Not every server has this address. One that has never answered says so by any 404, even without a `code`. */
  mayBeUnknown?: boolean
}

export const UNKNOWN = 404

/** A call that didn't end in success. The server's code, or 0 when no answer came, stays in here: the functions below tell what it means. */
export class ApiError extends Error {
  readonly #code: number
  constructor(message: string, code: number, readonly data?: unknown) {
    super(message)
    this.name = 'ApiError'
    this.#code = code
  }

  /** The server itself has said no: another try would end the same. */
  static isRefusal = (error: unknown): error is ApiError => error instanceof ApiError && error.#code !== 0
  /** It has said so for this very reason. */
  static refusedWith = (error: unknown, code: number): error is ApiError => ApiError.isRefusal(error) && error.#code === code
}

export const { isRefusal, refusedWith } = ApiError
/** No answer came, or not from the server itself: it may have acted. */
export const isUnanswered = (error: unknown): boolean => error instanceof ApiError && !isRefusal(error)

/** The server answers, and knows nothing of it. */
export const isMissing = (asked: Promise<{ data: unknown }>): Promise<boolean> =>
  asked.then(({ data }) => !data, isRefusal)

export const NO_CONNECTION = '网络连接失败，请稍后重试'
export const MAINTENANCE = '系统维护中...'
/** The server doesn't know the token any more. */
export const EXPIRED = 401

const headerOf = ({ header, needToken }: AjaxOptions, token: string): Record<string, string> => ({
  ...header,
  'x-app-language': 'zh-CN',
  'x-app-type': String(get_appType()),
  'x-app-version': '1',
  ...needToken && { 'access-token': token },
})

/** Numbers that stand beside the data */
const BESIDE = ['timestamp', 'countPage']

function read(text: string, reads?: Reader): Partial<ApiEnvelope> | undefined {
  try {
    const body = JSON.parse(text)
    if (body === null || typeof body !== 'object')
      return {}
    if ('data' in body)
      body.data = reads ? readBy(reads, body.data) : body.data ?? undefined
    BESIDE.filter(name => name in body).forEach(name => body[name] = Number(body[name]))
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
  /** What was asked for a user who has signed out meanwhile concerns nobody any more. */
  const outlived = () => asUser && user.token !== token
  // It may have waited for another answer: never send it in the name of the next user.
  if (outlived())
    throw new ApiError('', 0)

  let reply: Reply
  try {
    const url = /^https?:\/\//.test(options.url) ? options.url : siteinfo.baseUrl + options.url
    reply = await send({ ...options, url, header: headerOf(options, token), idempotencyKey })
  }
  catch {
    throw new ApiError(outlived() || options.signal?.aborted ? '' : NO_CONNECTION, 0)
  }
  if (outlived())
    throw new ApiError('', 0)

  const body = read(reply.text, options.reads)
  const answered = reply.status >= 200 && reply.status < 300
  if (!isWord(reply, body)) {
    const isUnknown = options.mayBeUnknown && reply.status === UNKNOWN && !hasAnswered(options.url)
    throw new ApiError(body?.message || MAINTENANCE, isUnknown ? UNKNOWN : 0)
  }
  if (options.mayBeUnknown && reply.status !== UNKNOWN)
    rememberAnswered(options.url)
  if (reply.date)
    heardServerTime(...reply.date)
  if (answered && (!body || Number(body.code) === 200)) {
    const envelope: ApiEnvelope = { message: '', ...body, code: 200, data: body?.data }
    if (envelope.data !== undefined || options.mayBeEmpty)
      return envelope
    const nothing = new ApiError(MAINTENANCE, 0)
    if (options.makes && options.reads)
      throw nothing
    return Object.defineProperty(envelope, 'data', { enumerable: false, get: () => tell(nothing, options) })
  }
  if (!answered && Number(body?.code) === EXPIRED && options.needToken)
    raise('tokenRefused', token)
  throw new ApiError(body?.message || MAINTENANCE, Number(body?.code) || reply.status, body?.data)
}

/** Says in the hint strip why a request failed, and passes the failure on. */
function tell(error: unknown, { quiet, patient }: AjaxOptions): never {
  const isWanted = !quiet && !(patient && isUnanswered(error)) && !refusedWith(error, EXPIRED)
  const message = error instanceof ApiError ? error.message : ''
  if (isWanted && message && (message !== BLOCKED_BY_PEER || getItem('isBlackTipShow')))
    hint_text(message)
  throw error
}

/**
 * Resolves with the reply's envelope when the server agreed, and rejects with an `ApiError` in every other case.
 * Whoever reads `data` gets what its type promises, or an `ApiError` too.
 */
export function ajax<Of extends Reader>(options: AjaxOptions & { reads: Of, mayBeEmpty: true }): Promise<ApiEnvelope<Read<Of> | undefined>>
export function ajax<Of extends Reader>(options: AjaxOptions & { reads: Of }): Promise<ApiEnvelope<Read<Of>>>
export function ajax<T = unknown>(options: AjaxOptions & { mayBeEmpty: true }): Promise<ApiEnvelope<T | undefined>>
export function ajax<T = unknown>(options: AjaxOptions & { mayBeEmpty?: false }): Promise<ApiEnvelope<T>>
export async function ajax(options: AjaxOptions): Promise<ApiEnvelope> {
  const { token, user } = useUser()
  try {
    return await writeOnce(options, {
      owner: options.needToken ? user?.id : undefined,
      success: { code: 200, message: '', data: undefined },
      ask: idempotencyKey => request(options, token, idempotencyKey),
      isRefusal,
      cancelled: () => new ApiError('', 0),
    })
  }
  catch (error) {
    return tell(error, options)
  }
}
