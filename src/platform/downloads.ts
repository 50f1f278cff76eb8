import { withStallTimeout } from '@/common/flow/stallTimeout'
import { getFileCache } from './fileCache'

/** How many bytes are written to the device at once, so that a large file is never completely in memory */
const CHUNK_SIZE = 1024 * 1024

export interface FileDownloadOptions {
  /** Called with the progress from 0 to 1. */
  progress?: (share: number) => void
  /** Aborting stops the download. The next download of the same file continues where it stopped. */
  signal?: AbortSignal
}

/** How long a download waits for more data before it fails */
const STALL_TIMEOUT_MS = 20_000
const RANGE_NOT_SATISFIABLE = 416
const FILE_MISSING_CODES = [404, 410]

/** Thrown when the server doesn't have the file, or no longer */
export class FileMissing extends Error {}

/** The running downloads, each with the function that stops it */
const runningDownloads = new Map<() => void, Promise<unknown>>()
let currentClearing: Promise<unknown> = Promise.resolve()

/** Stops all downloads and deletes all downloaded files. */
export function deleteAllDownloads(): Promise<void> {
  const cleared = (async () => {
    runningDownloads.forEach((_, stop) => stop())
    await Promise.allSettled(runningDownloads.values())
    await (await getFileCache()).clear()
  })()
  currentClearing = cleared.catch(() => {})
  return cleared
}

/**
 * Whether a response is a proxy's HTML page instead of the requested file. HTML is expected only for a file named
 * ".html".
 */
export const isProxyPage = ({ ok, headers }: Response, name: string): boolean =>
  /^text\/html/i.test(headers.get('content-type') ?? '') && !(ok && /\.html?$/i.test(name))

/**
 * Downloads a file to this device, or the missing rest if an earlier download was interrupted. Rejects unless the file
 * is complete.
 */
export async function downloadToFileCache(name: string, address: string, { progress, signal }: FileDownloadOptions = {}): Promise<void> {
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

  // One controller serves the caller's signal and the stall timeout, because older phones lack `AbortSignal.any`.
  const request = new AbortController()
  const abortRequest = () => request.abort()

  async function download(onProgress: () => void): Promise<void> {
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

      // `progress` is called only if the server sends the file's length. For a compressed response, the header contains
      // the length of the compressed data.
      const length = reply.headers.has('content-encoding') ? 0 : Number(reply.headers.get('content-length'))
      const totalBytes = length && storedBytes + length
      let receivedBytes = storedBytes
      const reader = reply.body.getReader()
      for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) {
        onProgress()
        unwritten.push(value!)
        receivedBytes += value!.length
        if (totalBytes)
          progress?.(Math.min(1, receivedBytes / totalBytes))
        if (receivedBytes - storedBytes >= CHUNK_SIZE)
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

  await withStallTimeout(STALL_TIMEOUT_MS, async (onProgress, stalledSignal) => {
    signal?.throwIfAborted()
    signal?.addEventListener('abort', abortRequest)
    stalledSignal.addEventListener('abort', abortRequest)
    const running = download(onProgress)
    runningDownloads.set(abortRequest, running)
    try {
      await running
    }
    finally {
      runningDownloads.delete(abortRequest)
      signal?.removeEventListener('abort', abortRequest)
    }
  })
}
