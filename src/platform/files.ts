import { untilStill } from '@/common/flow/still'
import { shelf } from './shelf'

/** So much is written at once: what arrives is never held in memory whole. */
const PIECE = 1024 * 1024

export interface Fetching {
  /** From 0 to 1 */
  progress?: (share: number) => void
  /** Stops the download; the next one goes on from there. */
  signal?: AbortSignal
}

/** A download in which nothing arrives for so long has failed. */
const STILL_MS = 20_000
const NO_SUCH_RANGE = 416
const GONE = [404, 410]

/** The server has no such file (any more). */
export class FileMissing extends Error {}

/** Each download on its way: how to stop it, and its end */
const underWay = new Map<() => void, Promise<unknown>>()
let clearing: Promise<unknown> = Promise.resolve()

/** Gives the room of all copies back. What comes at that moment is stopped, and whoever still wants it begins anew. */
export function clearFiles(): Promise<void> {
  const cleared = (async () => {
    underWay.forEach((_, stop) => stop())
    await Promise.allSettled(underWay.values())
    await (await shelf()).clear()
  })()
  clearing = cleared.catch(() => {})
  return cleared
}

/** A proxy answers with a page in the server's place, whatever its status. Only a page that was asked for is a file. */
export const isProxyPage = ({ ok, headers }: Response, name: string): boolean =>
  /^text\/html/i.test(headers.get('content-type') ?? '') && !(ok && /\.html?$/i.test(name))

/** Brings a file here, from where an earlier try has ended. Rejects when it doesn't arrive whole. */
export async function fetchFile(name: string, address: string, { progress, signal }: Fetching = {}): Promise<void> {
  await clearing
  const files = await shelf()
  let kept = await files.arrived(name)
  let waiting: Uint8Array<ArrayBuffer>[] = []
  async function write() {
    const piece = new Blob(waiting)
    waiting = []
    if (piece.size)
      await files.append(name, kept, piece)
    kept += piece.size
  }

  // Phones of some years ago can't join two signals.
  const request = new AbortController()
  const end = () => request.abort()

  async function bring(moved: () => void): Promise<void> {
    try {
      const reply = await fetch(address, { signal: request.signal, headers: kept ? { Range: `bytes=${kept}-` } : {} })
      if (isProxyPage(reply, name))
        throw new Error('download: a page in place of the file')
      const goesOn = kept > 0 && reply.status !== 200 && reply.status !== NO_SUCH_RANGE
      if (kept && !goesOn) {
        await files.remove(name)
        kept = 0
      }
      if (GONE.includes(reply.status))
        throw new FileMissing(address)
      if (!reply.ok || !reply.body)
        throw new Error(`download: ${reply.status}`)

      // The length may be missing, or be that of the compressed file: then how far the download has come isn't known.
      const length = reply.headers.has('content-encoding') ? 0 : Number(reply.headers.get('content-length'))
      const whole = length && kept + length
      let arrived = kept
      const reader = reply.body.getReader()
      for (let { done, value } = await reader.read(); !done; { done, value } = await reader.read()) {
        moved()
        waiting.push(value!)
        arrived += value!.length
        if (whole)
          progress?.(Math.min(1, arrived / whole))
        if (arrived - kept >= PIECE)
          await write()
      }
      await write()
      if (kept < whole)
        throw new Error('the download ended early')
      await files.complete(name, reply.headers.get('content-type') ?? '')
    }
    catch (error) {
      await write()
      throw error
    }
  }

  await untilStill(STILL_MS, async (moved, stalled) => {
    signal?.throwIfAborted()
    signal?.addEventListener('abort', end)
    stalled.addEventListener('abort', end)
    const coming = bring(moved)
    underWay.set(end, coming)
    try {
      await coming
    }
    finally {
      underWay.delete(end)
      signal?.removeEventListener('abort', end)
    }
  })
}
