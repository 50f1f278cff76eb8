import type { PictureSize } from '@/platform/pictureSize'
import { shallowReactive } from 'vue'
import { uploadFile } from '@/api/file'
import { database } from '@/db/session'
import { indexedFiles, outboxOf } from '@/platform/indexed'
import { getCompressImage, resizePicture } from '@/platform/shrink'

/** A file that is to leave under a name of its own. It stays on this device until the server has it. */
export interface Parcel {
  name: string
  file: Blob
  /** A picture: it leaves lighter than it was picked. */
  picture?: boolean
  /** A small picture that is made of this one, and leaves with it */
  copy?: PictureSize & { name: string }
  /** Shown more often than the rest: it stays here when the server has it. */
  stays?: boolean
}

interface Kept extends Parcel {
  since: number
  /** The server has it. */
  sent?: boolean
}

const FILES = 'files'
const { read, write } = indexedFiles(() => outboxOf(database().userId), { [FILES]: 'name' })
const find = (name: string): Promise<Kept | undefined> => read(FILES, store => store.get(name))
const put = (files: Kept[]) => write(store => files.forEach(file => store(FILES).put(file)))
const drop = (names: string[]) => write(store => names.forEach(name => store(FILES).delete(name)))

/** What this device can show without asking the server; an empty text for what it doesn't have */
const addresses = shallowReactive(new Map<string, string>())

function show({ name, file }: Parcel): void {
  if (!addresses.get(name))
    addresses.set(name, URL.createObjectURL(file))
}

const making = new Map<string, Promise<Kept>>()

/** One that can't be drawn here travels as it is. */
function makeCopy({ file, copy }: Parcel): Promise<Kept> {
  const { name, width, height } = copy!
  if (!making.has(name)) {
    making.set(name, (async () => {
      const made: Kept = { name, file: await resizePicture(file, width, height).catch(() => file), since: Date.now(), stays: true }
      show(made)
      await put([made])
      return made
    })().finally(() => making.delete(name)))
  }
  return making.get(name)!
}

/** Writes files down before anything speaks of them; their copies follow. Rejects when there is no room for them. */
export async function keepParcels(parcels: Parcel[]): Promise<void> {
  await put(parcels.map(parcel => ({ ...parcel, since: Date.now() })))
  parcels.forEach(show)
  parcels.filter(({ copy }) => copy).forEach(parcel => makeCopy(parcel).catch(error => console.debug('copy', error)))
}

/** Looks on the disk for a file that it has sent or will send. */
export async function findLocalAddress(name: string): Promise<string> {
  const kept = addresses.get(name) ? undefined : await find(name).catch(error => console.debug('outbox', error))
  if (kept)
    show(kept)
  else if (!addresses.has(name) && !making.has(name))
    addresses.set(name, '')
  return addresses.get(name) ?? ''
}

/** Where this device shows a file that it has sent or will send. Empty when it has none, nothing while it looks. */
export function localAddress(name: string): string | undefined {
  if (!addresses.has(name))
    findLocalAddress(name)
  return addresses.get(name)
}

/** Those of the named files that the server doesn't have yet, as they are to leave, and the copies that belong to them */
export async function packParcels(names: string[]): Promise<Kept[]> {
  const packed = new Map<string, Kept>()
  for (const name of names) {
    const kept = await find(name)
    const copy = kept?.copy && (await find(kept.copy.name) ?? await makeCopy(kept))
    for (const parcel of [copy, kept]) {
      if (parcel && !parcel.sent && !packed.has(parcel.name))
        packed.set(parcel.name, parcel.picture ? { ...parcel, file: await getCompressImage(parcel.file) } : parcel)
    }
  }
  return [...packed.values()]
}

/** So long a window may go on showing what has just left. */
const SHOWN_MS = 60_000

/** From now on the server's copy is shown. */
function letGo(name: string): void {
  const address = addresses.get(name)
  addresses.delete(name)
  if (address)
    URL.revokeObjectURL(address)
}

/** Nobody looks at them any more; whoever does asks anew. */
export const letAllGo = (): void => [...addresses.keys()].forEach(letGo)

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Brings packed files to the server; the caller retries. What has arrived needn't go again, whatever becomes of the others. */
export async function sendParcels(bucket: string, parcels: Kept[], progress?: (share: number) => void, signal?: AbortSignal): Promise<void> {
  const whole = sum(parcels.map(({ file }) => file.size))
  const left = parcels.map(() => 0)
  const sent = await Promise.allSettled(parcels.map(async (parcel, index) => {
    await uploadFile(bucket, parcel.file, parcel.name, {
      signal,
      patient: true,
      progressBack(share) {
        left[index] = share * parcel.file.size
        progress?.(sum(left) / whole)
      },
    })
    await (parcel.stays ? put([{ ...parcel, sent: true }]) : drop([parcel.name]))
    if (!parcel.stays)
      setTimeout(letGo, SHOWN_MS, parcel.name)
  }))
  const failed = sent.find(one => one.status === 'rejected')
  if (failed)
    throw failed.reason
}

/** Small copies older than this come from the server again. */
const STAYS_MS = 30 * 86_400_000
/** What was picked just now may not have been written about yet. */
const FRESH_MS = 3_600_000

/** Gives the room of files back that nobody waits for any more. */
export async function tidyOutbox(findWanted: () => Promise<Set<string>>): Promise<void> {
  const all: Kept[] = await read(FILES, store => store.getAll())
  const age = ({ since }: Kept) => Date.now() - since
  const unsent = all.filter(kept => !kept.sent && age(kept) > FRESH_MS).map(({ name }) => name)
  const wanted = unsent.length ? await findWanted() : new Set()
  await drop([
    ...unsent.filter(name => !wanted.has(name)),
    ...all.filter(kept => kept.sent && age(kept) > STAYS_MS).map(({ name }) => name),
  ])
}
