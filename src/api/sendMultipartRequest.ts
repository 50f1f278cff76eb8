export interface RawResponse {
  status: number
  text: string
  /**
   * The time in the server's `Date` header, and the value of `performance.now()` when it arrived. Not to be trusted if
   * a proxy has answered.
   */
  date?: [time: number, arrivedAt: number]
}

export interface FileUpload {
  /** Form fields, sent before the files because storage services require this order */
  fields?: Record<string, string>
  files: { field: string, file: Blob }[]
  /** Called with the uploaded share, from 0 to 1. */
  progressBack?: (share: number) => void
  signal?: AbortSignal
}

/** An upload fails when no data has moved for this time, however long it takes in total. */
const STALL_TIMEOUT_MS = 60_000

/** Uploads files in one request. Uses `XMLHttpRequest`, because `fetch` can't report upload progress. */
export function sendMultipartRequest(url: string, header: Record<string, string>, { fields = {}, files, progressBack, signal }: FileUpload): Promise<RawResponse> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted()
    const body = new FormData()
    for (const [key, value] of Object.entries(fields))
      body.append(key, value)
    for (const { field, file } of files)
      body.append(field, file)

    const request = new XMLHttpRequest()
    let stallTimer: ReturnType<typeof setTimeout>
    const restartTimer = () => {
      clearTimeout(stallTimer)
      stallTimer = setTimeout(() => request.abort(), STALL_TIMEOUT_MS)
    }
    request.open('POST', url)
    for (const [key, value] of Object.entries(header))
      request.setRequestHeader(key, value)
    request.upload.onprogress = ({ loaded, total }) => {
      restartTimer()
      progressBack?.(total ? loaded / total : 0)
    }
    request.onload = () => resolve({ status: request.status, text: request.responseText })
    request.onerror = request.onabort = () => reject(new TypeError('upload failed'))
    request.onloadend = () => clearTimeout(stallTimer)
    signal?.addEventListener('abort', () => request.abort())
    restartTimer()
    request.send(body)
  })
}
