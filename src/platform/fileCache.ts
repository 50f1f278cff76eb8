import { Capacitor } from '@capacitor/core'
import { createIndexedDb } from './indexedDb'
import { isNativeApp } from './platform'

/** The downloaded files on this device. `find` and `open` ignore files that aren't complete. */
export interface FileCache {
  /** Returns a local URL with which the app can display or play a file; undefined if the file isn't on this device. */
  find: (name: string) => Promise<string | undefined>
  /** Returns how many bytes of an incomplete file have been downloaded. */
  downloadedSize: (name: string) => Promise<number>
  /** Appends a chunk to an incomplete file; `from` is the file's size before. */
  append: (name: string, from: number, piece: Blob) => Promise<void>
  complete: (name: string, type: string) => Promise<void>
  remove: (name: string) => Promise<void>
  /** Returns the total size of all files in bytes. */
  size: () => Promise<number>
  /** Deletes all files. Only `deleteAllDownloads` may call this, because running downloads must be stopped before. */
  clear: () => Promise<void>
  /** Opens a file in the phone's app for its type, and rejects if there is none. Browsers save the file instead. */
  open: (name: string, title: string) => Promise<void>
  /** Returns the path of a file, for plug-ins and for display. */
  pathOf: (name: string) => Promise<string>
}

interface FileChunk {
  name: string
  from: number
  data: Blob
}

const sumOf = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0)

function openBrowserCache(): FileCache {
  const { read, write } = createIndexedDb(() => 'downloads', { pieces: ['name', 'from'], whole: 'name' })
  const keyRangeOf = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])
  const chunksOf = (name: string): Promise<FileChunk[]> => read('pieces', store => store.getAll(keyRangeOf(name)))
  const urls = new Map<string, string>()

  async function find(name: string) {
    if (!urls.has(name)) {
      const whole = await read<{ type: string } | undefined>('whole', store => store.get(name))
      if (!whole)
        return undefined
      urls.set(name, URL.createObjectURL(new Blob((await chunksOf(name)).map(({ data }) => data), { type: whole.type })))
    }
    return urls.get(name)
  }

  return {
    find,
    async downloadedSize(name) {
      const last = (await chunksOf(name)).at(-1)
      return last ? last.from + last.data.size : 0
    },
    append: (name, from, data) => write(store => store('pieces').put({ name, from, data } satisfies FileChunk)),
    complete: (name, type) => write(store => store('whole').put({ name, type })),
    async remove(name) {
      URL.revokeObjectURL(urls.get(name) ?? '')
      urls.delete(name)
      await write((store) => {
        store('whole').delete(name)
        store('pieces').delete(keyRangeOf(name))
      })
    },
    async size() {
      const pieces = await read<FileChunk[]>('pieces', store => store.getAll())
      return sumOf(pieces.map(({ data }) => data.size))
    },
    async clear() {
      urls.forEach(address => URL.revokeObjectURL(address))
      urls.clear()
      await write((store) => {
        store('whole').clear()
        store('pieces').clear()
      })
    },
    /**
     * Browsers save the file instead of opening it, because an HTML file from someone else would run as part of the
     * app.
     */
    async open(name, title) {
      const href = await find(name)
      if (!href)
        throw new Error('the file is gone')
      Object.assign(document.createElement('a'), { href, download: title }).click()
    },
    pathOf: async name => `_downloads/cache_image/${name}`,
  }
}

const FOLDER = '_downloads/cache_image'

async function toBase64(piece: Blob): Promise<string> {
  const address = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })
  return address.slice(address.indexOf(',') + 1)
}

async function openPhoneCache(): Promise<FileCache> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  // Downloaded files are in a directory that iPhone backups leave out.
  const directory = Directory.LibraryNoCloud
  const locationOf = (name: string) => ({ path: `${FOLDER}/${name}`, directory })
  const partialFileOf = (name: string) => locationOf(`${name}.part`)
  const deleteFile = (at: ReturnType<typeof locationOf>) => Filesystem.deleteFile(at).catch(() => {})
  const uriOf = async (name: string) => (await Filesystem.getUri(locationOf(name))).uri
  return {
    async find(name) {
      const file = await Filesystem.stat(locationOf(name)).catch(() => undefined)
      return file && Capacitor.convertFileSrc(file.uri)
    },
    downloadedSize: async name => (await Filesystem.stat(partialFileOf(name)).catch(() => undefined))?.size ?? 0,
    async append(name, _, piece) {
      await Filesystem.mkdir({ path: FOLDER, directory, recursive: true }).catch(() => {})
      await Filesystem.appendFile({ ...partialFileOf(name), data: await toBase64(piece) })
    },
    async complete(name) {
      await Filesystem.rename({ from: partialFileOf(name).path, to: locationOf(name).path, directory, toDirectory: directory })
    },
    async remove(name) {
      await Promise.all([deleteFile(partialFileOf(name)), deleteFile(locationOf(name))])
    },
    async size() {
      const { files } = await Filesystem.readdir({ path: FOLDER, directory }).catch(() => ({ files: [] }))
      return sumOf(files.map(({ size }) => size))
    },
    clear: () => Filesystem.rmdir({ path: FOLDER, directory, recursive: true }).catch(() => {}),
    async open(name) {
      const { FileViewer } = await import('@capacitor/file-viewer')
      await FileViewer.openDocumentFromLocalPath({ path: (await uriOf(name)).replace(/^file:\/\//, '') })
    },
    pathOf: uriOf,
  }
}

let fileCache: Promise<FileCache> | undefined

export function getFileCache(): Promise<FileCache> {
  fileCache ??= isNativeApp ? openPhoneCache() : Promise.resolve(openBrowserCache())
  return fileCache
}
