import type { Reply } from './multipart'
import { heardServerTime } from '@/common/time/serverTime'
import { sendFiles } from './multipart'
import { numberFor } from './once'
import { isWord } from './word'

/** What is sent, whichever server takes it */
export interface Request {
  /** The whole address */
  url: string
  method?: string
  data?: object
  params?: Record<string, unknown>
  header?: Record<string, string>
  /** A JSON body; a form otherwise */
  isJson?: boolean
  /** Changes something though it is a GET: repeated after a lost answer, it is done once. */
  once?: boolean
  /**
   * Sets how something is, or belongs to its moment: twice does no harm, but after it was undone it is meant anew, and
   * must never be taken for the repetition of an earlier one. DELETE and PATCH are so by themselves.
   */
  anew?: boolean
  /** Names it to the server in place of the number that it would get: it is kept by who asks. */
  number?: string
  /** A file to upload with `formData`, as the field `name` */
  file?: Blob
  name?: string
  formData?: Record<string, string>
  progressBack?: (share: number) => void
  signal?: AbortSignal
  /** A short word that still goes out when the page closes */
  outlivesPage?: boolean
}

const SETTING = ['DELETE', 'PATCH', 'PUT']
/** A large answer may travel for long on a slow line: it has failed when nothing moves for this time. */
const STILL_MS = 60_000

function addressOf({ url, params = {} }: Request): string {
  const address = new URL(url)
  for (const [key, value] of Object.entries(params)) {
    if (value !== undefined && value !== null)
      address.searchParams.append(key, String(value))
  }
  return address.href
}

function form(data: object): URLSearchParams {
  const fields = new URLSearchParams()
  for (const [key, value] of Object.entries(data)) {
    if (value !== undefined && value !== null)
      fields.append(key, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return fields
}

async function textOf({ body }: Response, moved: () => void): Promise<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    moved()
    text += decoder.decode(part.value, { stream: true })
  }
  return text + decoder.decode()
}

async function exchange(address: string, method: string, { header = {}, isJson, data = {}, signal, outlivesPage }: Request): Promise<Reply> {
  const hasBody = method !== 'GET' && method !== 'HEAD'
  // Phones of some years ago can't join two signals.
  const request = new AbortController()
  const end = () => request.abort()
  let watch = setTimeout(end, STILL_MS)
  const moved = () => {
    clearTimeout(watch)
    watch = setTimeout(end, STILL_MS)
  }
  signal?.addEventListener('abort', end)
  try {
    const response = await fetch(address, {
      method,
      headers: { ...header, ...hasBody && { 'Content-Type': isJson ? 'application/json' : 'application/x-www-form-urlencoded' } },
      body: hasBody ? isJson ? JSON.stringify(data) : form(data) : undefined,
      signal: request.signal,
      keepalive: outlivesPage,
    })
    heardServerTime(Date.parse(response.headers.get('date') ?? ''))
    moved()
    return { status: response.status, text: await textOf(response, moved) }
  }
  finally {
    clearTimeout(watch)
    signal?.removeEventListener('abort', end)
  }
}

/** Brings a request to its server, and rejects when no answer comes. */
export async function send(request: Request): Promise<Reply> {
  request.signal?.throwIfAborted()
  const method = (request.method ?? 'GET').toUpperCase()
  const address = addressOf(request)
  if (request.file) {
    const { header = {}, file, name = 'file', formData, progressBack, signal } = request
    return sendFiles(address, header, { fields: formData, files: [{ field: name, file }], progressBack, signal })
  }
  if (method === 'GET' && !request.once)
    return exchange(address, method, request)

  const { number, isRepeated, answered, lost } = request.number
    ? { number: request.number, answered() {}, lost() {} }
    : numberFor(`${method} ${address} ${JSON.stringify(request.data ?? {})}`, request.anew ?? SETTING.includes(method))
  try {
    const reply = await exchange(`${address}${address.includes('?') ? '&' : '?'}requestId=${number}`, method, request)
    if (isWord(reply))
      answered()
    else
      lost()
    return { ...reply, isRepeated }
  }
  catch (error) {
    lost()
    throw error
  }
}
