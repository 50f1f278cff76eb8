import { Capacitor } from '@capacitor/core'
import { indexedFiles } from './indexed'
import { onPhone } from './shell'

/** Where this device keeps downloaded files. One that is still coming grows piece by piece and isn't found yet. */
export interface Shelf {
  /** An address that pictures and players take; nothing when the file isn't here. */
  find: (name: string) => Promise<string | undefined>
  /** The bytes that have come so far */
  arrived: (name: string) => Promise<number>
  /** `from` is what has come before. */
  append: (name: string, from: number, piece: Blob) => Promise<void>
  complete: (name: string, type: string) => Promise<void>
  remove: (name: string) => Promise<void>
  /** The bytes that all of them take */
  size: () => Promise<number>
  /** Removes them all. Only `clearFiles` may: what is on its way would go on without its beginning. */
  clear: () => Promise<void>
  /** Hands a file to the program that this device has for it; rejects when there is none. */
  open: (name: string, title: string) => Promise<void>
  /** Where the file stands, for people to read */
  placeOf: (name: string) => Promise<string>
}

interface Piece {
  name: string
  from: number
  data: Blob
}

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0)

function ofBrowser(): Shelf {
  const { read, write } = indexedFiles(() => 'downloads', { pieces: ['name', 'from'], whole: 'name' })
  const allOf = (name: string) => IDBKeyRange.bound([name, 0], [name, Infinity])
  const piecesOf = (name: string): Promise<Piece[]> => read('pieces', store => store.getAll(allOf(name)))
  const shown = new Map<string, string>()

  async function find(name: string) {
    if (!shown.has(name)) {
      const whole = await read<{ type: string } | undefined>('whole', store => store.get(name))
      if (!whole)
        return undefined
      shown.set(name, URL.createObjectURL(new Blob((await piecesOf(name)).map(({ data }) => data), { type: whole.type })))
    }
    return shown.get(name)
  }

  return {
    find,
    async arrived(name) {
      const last = (await piecesOf(name)).at(-1)
      return last ? last.from + last.data.size : 0
    },
    append: (name, from, data) => write(store => store('pieces').put({ name, from, data } satisfies Piece)),
    complete: (name, type) => write(store => store('whole').put({ name, type })),
    async remove(name) {
      URL.revokeObjectURL(shown.get(name) ?? '')
      shown.delete(name)
      await write((store) => {
        store('whole').delete(name)
        store('pieces').delete(allOf(name))
      })
    },
    async size() {
      const pieces = await read<Piece[]>('pieces', store => store.getAll())
      return sum(pieces.map(({ data }) => data.size))
    },
    async clear() {
      shown.forEach(address => URL.revokeObjectURL(address))
      shown.clear()
      await write((store) => {
        store('whole').clear()
        store('pieces').clear()
      })
    },
    /** Saved, never opened here: a page that somebody sent would run in the app's name. */
    async open(name, title) {
      const href = await find(name)
      if (!href)
        throw new Error('the file is gone')
      Object.assign(document.createElement('a'), { href, download: title }).click()
    },
    placeOf: async name => `_downloads/cache_image/${name}`,
  }
}

const FOLDER = '_downloads/cache_image'

async function base64Of(piece: Blob): Promise<string> {
  const address = await new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(piece)
  })
  return address.slice(address.indexOf(',') + 1)
}

async function ofPhone(): Promise<Shelf> {
  const { Directory, Filesystem } = await import('@capacitor/filesystem')
  // What can be fetched again needn't lie in backups of an iPhone.
  const directory = Directory.LibraryNoCloud
  const place = (name: string) => ({ path: `${FOLDER}/${name}`, directory })
  const coming = (name: string) => place(`${name}.part`)
  const drop = (at: ReturnType<typeof place>) => Filesystem.deleteFile(at).catch(() => {})
  const uriOf = async (name: string) => (await Filesystem.getUri(place(name))).uri
  return {
    async find(name) {
      const file = await Filesystem.stat(place(name)).catch(() => undefined)
      return file && Capacitor.convertFileSrc(file.uri)
    },
    arrived: async name => (await Filesystem.stat(coming(name)).catch(() => undefined))?.size ?? 0,
    async append(name, _, piece) {
      await Filesystem.mkdir({ path: FOLDER, directory, recursive: true }).catch(() => {})
      await Filesystem.appendFile({ ...coming(name), data: await base64Of(piece) })
    },
    async complete(name) {
      await Filesystem.rename({ from: coming(name).path, to: place(name).path, directory, toDirectory: directory })
    },
    async remove(name) {
      await Promise.all([drop(coming(name)), drop(place(name))])
    },
    async size() {
      const { files } = await Filesystem.readdir({ path: FOLDER, directory }).catch(() => ({ files: [] }))
      return sum(files.map(({ size }) => size))
    },
    clear: () => Filesystem.rmdir({ path: FOLDER, directory, recursive: true }).catch(() => {}),
    async open(name) {
      const { FileViewer } = await import('@capacitor/file-viewer')
      await FileViewer.openDocumentFromLocalPath({ path: (await uriOf(name)).replace(/^file:\/\//, '') })
    },
    placeOf: uriOf,
  }
}

let opened: Promise<Shelf> | undefined

export function shelf(): Promise<Shelf> {
  opened ??= onPhone ? ofPhone() : Promise.resolve(ofBrowser())
  return opened
}
