import { withStallTimeout } from '@/common/flow/stallTimeout'
import { getFileCache } from './fileCache'

/** How many bytes are written at once, so that files are never completely in memory */
const CHUNK_SIZE = 1024 * 1024

export interface DownloadOptions {
  /** Called with the progress from 0 to 1. */
  progress?: (share: number) => void
  /** Stops the download; the next one continues from there. */
  signal?: AbortSignal
}

/** A download fails if no data arrives for this time. */
const STALL_TIMEOUT_MS = 20_000
const RANGE_NOT_SATISFIABLE = 416
const FILE_MISSING_CODES = [404, 410]

/** The server doesn't have the file, or no longer. */
export class FileMissing extends Error {}

/** Running downloads: the function that stops each, and its promise */
const runningDownloads = new Map<() => void, Promise<unknown>>()
let currentClearing: Promise<unknown> = Promise.resolve()

/** Stops all downloads and deletes all downloaded files. */
export function deleteDownloads(): Promise<void> {
  const cleared = (async () => {
    runningDownloads.forEach((_, stop) => stop())
    await Promise.allSettled(runningDownloads.values())
    await (await getFileCache()).clear()
  })()
  currentClearing = cleared.catch(() => {})
  return cleared
}

/** Whether a proxy has returned an HTML page instead of the file. HTML is expected only if the file itself is HTML. */
export const isProxyPage = ({ ok, headers }: Response, name: string): boolean =>
  /^text\/html/i.test(headers.get('content-type') ?? '') && !(ok && /\.html?$/i.test(name))

/** Downloads a file and continues an interrupted download. Rejects unless the file is complete. */
export async function downloadFile(name: string, address: string, { progress, signal }: DownloadOptions = {}): Promise<void> {
  await currentClearing
  const files = await getFileCache()
  let storedBytes = await files.downloadedSize(name)
  let unwritten: Uint8Array<ArrayBuffer>[] = []
  async function write() {
    const chunk = new Blob(unwritten)
    unwritten = []
    if (chunk.size)
      await files.append(name, storedBytes, chunk)
    storedBytes += chunk.size
  }

  // Older phones lack `AbortSignal.any`.
  const request = new AbortController()
  const end = () => request.abort()

  async function download(moved: () => void): Promise<void> {
    try {
      const reply = await fetch(address, { signal: request.signal, headers: storedBytes ? { Range: `bytes=${storedBytes}-` } : {} })
      if (isProxyPage(reply, name))
        throw new Error('download: a page in place of the file')
      const isContinued = storedBytes > 0 && reply.status !== 200 && reply.status !== RANGE_NOT_SATISFIABLE
      if (storedBytes && !isContinued) {
        await files.remove(name)
        storedBytes = 0
      }
      if (FILE_MISSING_CODES.includes(reply.status))
        throw new FileMissing(address)
      if (!reply.ok || !reply.body)
        throw new Error(`download: ${reply.status}`)

      // The length may be missing, or that of the compressed file; then there is no progress.
      const length = reply.headers.has('content-encoding') ? 0 : Number(reply.headers.get('content-length'))
      const totalBytes = length && storedBytes + length
      let arrived = storedBytes
      const reader = reply.body.getReader()
      for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) {
        moved()
        unwritten.push(value!)
        arrived += value!.length
        if (totalBytes)
          progress?.(Math.min(1, arrived / totalBytes))
        if (arrived - storedBytes >= CHUNK_SIZE)
          await write()
      }
      await write()
      if (storedBytes < totalBytes)
        throw new Error('the download ended early')
      await files.complete(name, reply.headers.get('content-type') ?? '')
    }
    catch (error) {
      await write()
      throw error
    }
  }

  await withStallTimeout(STALL_TIMEOUT_MS, async (moved, stalledSignal) => {
    signal?.throwIfAborted()
    signal?.addEventListener('abort', end)
    stalledSignal.addEventListener('abort', end)
    const running = download(moved)
    runningDownloads.set(end, running)
    try {
      await running
    }
    finally {
      runningDownloads.delete(end)
      signal?.removeEventListener('abort', end)
    }
  })
}
