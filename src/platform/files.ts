import { Capacitor } from '@capacitor/core'
import { untilStill } from '@/common/still'
import { onPhone } from './shell'

/** Files that the app keeps on this device. A file is there whole or not at all. */
interface KeptFiles {
  /** An address that pictures and players take; nothing when the file isn't here. */
  find: (name: string) => Promise<string | undefined>
  /** Rejects when the file doesn't arrive whole. */
  download: (name: string, address: string, progress: (share: number) => void) => Promise<void>
  remove: (name: string) => Promise<void>
  /** Removes them all. */
  clear: () => Promise<void>
}

const FOLDER = 'kept'
/** A download in which nothing arrives for so long has failed. */
const STILL_MS = 20_000

function inBrowser(): KeptFiles {
  const open = () => caches.open(FOLDER)
  const shown = new Map<string, string>()
  return {
    async find(name) {
      if (!shown.has(name)) {
        const stored = await (await open()).match(`/${name}`)
        if (!stored)
          return undefined
        shown.set(name, URL.createObjectURL(await stored.blob()))
      }
      return shown.get(name)
    },
    download: (name, address, progress) => untilStill(STILL_MS, async (moved, signal) => {
      const reply = await fetch(address, { signal })
      if (!reply.ok || !reply.body)
        throw new Error(`download: ${reply.status}`)
      const whole = Number(reply.headers.get('content-length'))
      let arrived = 0
      const counted = reply.body.pipeThrough(new TransformStream<Uint8Array, Uint8Array>({
        transform(piece, stream) {
          moved()
          arrived += piece.length
          if (whole)
            progress(Math.min(1, arrived / whole))
          stream.enqueue(piece)
        },
      }))
      // The store takes a file when its last byte is there, and none that breaks off.
      await (await open()).put(`/${name}`, new Response(counted, { headers: { 'content-type': reply.headers.get('content-type') ?? '' } }))
    }),
    async remove(name) {
      URL.revokeObjectURL(shown.get(name) ?? '')
      shown.delete(name)
      await (await open()).delete(`/${name}`)
    },
    async clear() {
      shown.forEach(address => URL.revokeObjectURL(address))
      shown.clear()
      await caches.delete(FOLDER)
    },
  }
}

async function ofPhone(): Promise<KeptFiles> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  const place = (name: string) => ({ path: `${FOLDER}/${name}`, directory: Directory.Data })
  const remove = (name: string) => Filesystem.deleteFile(place(name)).catch(() => {})
  return {
    async find(name) {
      const file = await Filesystem.stat(place(name)).catch(() => undefined)
      return file && Capacitor.convertFileSrc(file.uri)
    },
    async download(name, url, progress) {
      const arriving = `${name}.part`
      let moved = () => {}
      const following = await Filesystem.addListener('progress', ({ url: of, bytes, contentLength }) => {
        if (of !== url)
          return
        moved()
        if (contentLength)
          progress(bytes / contentLength)
      })
      try {
        await untilStill(STILL_MS, (step) => {
          moved = step
          return Filesystem.downloadFile({ url, ...place(arriving), progress: true, recursive: true, connectTimeout: STILL_MS, readTimeout: STILL_MS })
        })
        await Filesystem.rename({ from: place(arriving).path, to: place(name).path, directory: Directory.Data, toDirectory: Directory.Data })
      }
      catch (error) {
        await remove(arriving)
        throw error
      }
      finally {
        await following.remove()
      }
    },
    remove,
    clear: () => Filesystem.rmdir({ path: FOLDER, directory: Directory.Data, recursive: true }).catch(() => {}),
  }
}

let opened: Promise<KeptFiles> | undefined

export function keptFiles(): Promise<KeptFiles> {
  opened ??= onPhone ? ofPhone() : Promise.resolve(inBrowser())
  return opened
}
