import { Capacitor } from '@capacitor/core'
import { onPhone } from './shell'

/** Files that the app keeps on this device. A file is there whole or not at all. */
interface KeptFiles {
  /** An address that pictures and players take; nothing when the file isn't here. */
  find: (name: string) => Promise<string | undefined>
  /** Rejects when the file doesn't arrive whole. */
  download: (name: string, address: string, progress: (share: number) => void) => Promise<void>
  remove: (name: string) => Promise<void>
}

const FOLDER = 'kept'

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
    async download(name, address, progress) {
      const reply = await fetch(address)
      if (!reply.ok || !reply.body)
        throw new Error(`download: ${reply.status}`)
      const whole = Number(reply.headers.get('content-length'))
      let arrived = 0
      const counted = reply.body.pipeThrough(new TransformStream<Uint8Array, Uint8Array>({
        transform(piece, stream) {
          arrived += piece.length
          if (whole)
            progress(Math.min(1, arrived / whole))
          stream.enqueue(piece)
        },
      }))
      // The store takes a file when its last byte is there, and none that breaks off.
      await (await open()).put(`/${name}`, new Response(counted, { headers: { 'content-type': reply.headers.get('content-type') ?? '' } }))
    },
    async remove(name) {
      URL.revokeObjectURL(shown.get(name) ?? '')
      shown.delete(name)
      await (await open()).delete(`/${name}`)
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
      const following = await Filesystem.addListener('progress', ({ url: of, bytes, contentLength }) => {
        if (of === url && contentLength)
          progress(bytes / contentLength)
      })
      try {
        await Filesystem.downloadFile({ url, ...place(arriving), progress: true, recursive: true })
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
  }
}

let opened: Promise<KeptFiles> | undefined

export function keptFiles(): Promise<KeptFiles> {
  opened ??= onPhone ? ofPhone() : Promise.resolve(inBrowser())
  return opened
}
