export interface Reply {
  status: number
  text: string
  /** Its `Date` header, and when that arrived. Only an answer of the server itself sets the clock, never a proxy's page. */
  date?: [time: number, arrivedAt: number]
}

export interface Parcel {
  /** Stand before the files, as storage services want them */
  fields?: Record<string, string>
  files: { field: string, file: Blob }[]
  /** The share that has left, from 0 to 1 */
  progressBack?: (share: number) => void
  signal?: AbortSignal
}

/** A large file may travel for long: it has failed when nothing moves for this time. */
const STILL_MS = 60_000

/** Sends files in one request. Only this kind of request tells how much has left. */
export function sendFiles(url: string, header: Record<string, string>, { fields = {}, files, progressBack, signal }: Parcel): Promise<Reply> {
  return new Promise((resolve, reject) => {
    const body = new FormData()
    for (const [key, value] of Object.entries(fields))
      body.append(key, value)
    for (const { field, file } of files)
      body.append(field, file)

    const request = new XMLHttpRequest()
    let watch: ReturnType<typeof setTimeout>
    const moved = () => {
      clearTimeout(watch)
      watch = setTimeout(() => request.abort(), STILL_MS)
    }
    request.open('POST', url)
    for (const [key, value] of Object.entries(header))
      request.setRequestHeader(key, value)
    request.upload.onprogress = ({ loaded, total }) => {
      moved()
      progressBack?.(total ? loaded / total : 0)
    }
    request.onload = () => resolve({ status: request.status, text: request.responseText })
    request.onerror = request.onabort = () => reject(new TypeError('upload failed'))
    request.onloadend = () => clearTimeout(watch)
    signal?.addEventListener('abort', () => request.abort())
    moved()
    request.send(body)
  })
}
