import type { RawResponse } from './sendMultipartRequest'
import { sendMultipartRequest } from './sendMultipartRequest'

/** A request to the main server or the shop server */
export interface HttpRequest {
  /** The full URL */
  url: string
  method?: string
  data?: object
  params?: Record<string, unknown>
  header?: Record<string, string>
  /** Sends the body as JSON instead of a form. */
  isJson?: boolean
  /** Sent as `requestId`, so that the server carries out repeated requests only once. See `writeOnce`. */
  idempotencyKey?: string
  /** A file to upload together with `formData`; `name` is its form field. */
  file?: Blob
  name?: string
  formData?: Record<string, string>
  /** Called with the uploaded share, from 0 to 1. Without a file, it is called only once, with 1. */
  progressBack?: (share: number) => void
  signal?: AbortSignal
  /** Lets a short request finish after the browser tab has been closed. */
  keepalive?: boolean
}

/** A request fails when no part of its response has arrived for this time, however long it takes in total. */
const STALL_TIMEOUT_MS = 60_000

function createUrl({ url, params, idempotencyKey }: HttpRequest): string {
  const address = new URL(url)
  for (const [key, value] of Object.entries({ ...params, requestId: idempotencyKey })) {
    if (value !== undefined && value !== null)
      address.searchParams.append(key, String(value))
  }
  return address.href
}

function createForm(data: object): URLSearchParams {
  const fields = new URLSearchParams()
  for (const [key, value] of Object.entries(data)) {
    if (value !== undefined && value !== null)
      fields.append(key, typeof value === 'object' ? JSON.stringify(value) : String(value))
  }
  return fields
}

async function readText({ body }: Response, onData: () => void): Promise<string> {
  const reader = body?.getReader()
  const decoder = new TextDecoder()
  let text = ''
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    onData()
    text += decoder.decode(part.value, { stream: true })
  }
  return text + decoder.decode()
}

async function sendWithFetch(address: string, method: string, { header = {}, isJson, data = {}, progressBack, signal, keepalive }: HttpRequest): Promise<RawResponse> {
  const hasBody = method !== 'GET' && method !== 'HEAD'
  // Older phones lack `AbortSignal.any`, so one controller serves both the timeout and the caller's signal.
  const abortController = new AbortController()
  const abort = () => abortController.abort()
  let stallTimer = setTimeout(abort, STALL_TIMEOUT_MS)
  const restartTimer = () => {
    clearTimeout(stallTimer)
    stallTimer = setTimeout(abort, STALL_TIMEOUT_MS)
  }
  signal?.addEventListener('abort', abort)
  try {
    const response = await fetch(address, {
      method,
      headers: { ...header, 'Content-Type': isJson ? 'application/json' : 'application/x-www-form-urlencoded' },
      body: hasBody ? isJson ? JSON.stringify(data) : createForm(data) : undefined,
      signal: abortController.signal,
      keepalive,
    })
    const date: RawResponse['date'] = [Date.parse(response.headers.get('date') ?? ''), performance.now()]
    restartTimer()
    progressBack?.(1)
    return { status: response.status, text: await readText(response, restartTimer), date }
  }
  finally {
    clearTimeout(stallTimer)
    signal?.removeEventListener('abort', abort)
  }
}

/** Sends a request with the given headers. Returns the raw response, whatever its status; rejects if there is none. */
export async function sendHttpRequest(request: HttpRequest): Promise<RawResponse> {
  request.signal?.throwIfAborted()
  const method = (request.method ?? 'GET').toUpperCase()
  const address = createUrl(request)
  if (request.file) {
    const { header = {}, file, name = 'file', formData, progressBack, signal } = request
    return sendMultipartRequest(address, header, { fields: formData, files: [{ field: name, file }], progressBack, signal })
  }
  return sendWithFetch(address, method, request)
}
