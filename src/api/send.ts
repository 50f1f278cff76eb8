import type { Reply } from './multipart'
import { sendFiles } from './multipart'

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
  /** Sent as `requestId`: a server that knows it acts once, however often the request comes. See `writeOnce`. */
  idempotencyKey?: string
  /** A file to upload with `formData`, as the field `name` */
  file?: Blob
  name?: string
  formData?: Record<string, string>
  /** Hears the share of an upload that has left; of a body without files only that all of it has. */
  progressBack?: (share: number) => void
  signal?: AbortSignal
  /** A short request that is still sent when the page closes */
  keepalive?: boolean
}

/** A large answer may travel for long on a slow line: it has failed when nothing moves for this time. */
const STILL_MS = 60_000

function addressOf({ url, params, idempotencyKey }: Request): string {
  const address = new URL(url)
  for (const [key, value] of Object.entries({ ...params, requestId: idempotencyKey })) {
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

async function exchange(address: string, method: string, { header = {}, isJson, data = {}, progressBack, signal, keepalive }: Request): Promise<Reply> {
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
      headers: { ...header, 'Content-Type': isJson ? 'application/json' : 'application/x-www-form-urlencoded' },
      body: hasBody ? isJson ? JSON.stringify(data) : form(data) : undefined,
      signal: request.signal,
      keepalive,
    })
    const date: Reply['date'] = [Date.parse(response.headers.get('date') ?? ''), performance.now()]
    moved()
    progressBack?.(1)
    return { status: response.status, text: await textOf(response, moved), date }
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
  return exchange(address, method, request)
}
