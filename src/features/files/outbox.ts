import type { PictureSize } from '@/platform/pictureSize'
import { shallowReactive } from 'vue'
import { uploadFile } from '@/api/file'
import { database } from '@/db/currentDatabase'
import { getCompressImage, resizePicture } from '@/platform/compressPicture'
import { createIndexedDb, outboxNameOf } from '@/platform/indexedDb'

/** A file to be uploaded under the given name. This device stores it until the server has it. */
export interface OutgoingFile {
  name: string
  file: Blob
  /** Whether it's a picture, which is compressed before uploading */
  picture?: boolean
  /** Size and name of the thumbnail, which is created from this picture and uploaded with it */
  copy?: PictureSize & { name: string }
  /** Keep it on this device after uploading, because it's displayed often */
  stays?: boolean
}

interface StoredFile extends OutgoingFile {
  since: number
  /** Whether the server has the file */
  sent?: boolean
}

const FILES = 'files'
const { read, write } = createIndexedDb(() => outboxNameOf(database().userId), { [FILES]: 'name' })
const find = (name: string): Promise<StoredFile | undefined> => read(FILES, store => store.get(name))
const put = (files: StoredFile[]) => write(store => files.forEach(file => store(FILES).put(file)))
const drop = (names: string[]) => write(store => names.forEach(name => store(FILES).delete(name)))

/** URLs of files that this device can display without the server; empty for files that it doesn't have */
const localUrls = shallowReactive(new Map<string, string>())

function createUrl({ name, file }: OutgoingFile): void {
  if (!localUrls.get(name))
    localUrls.set(name, URL.createObjectURL(file))
}

const runningCopies = new Map<string, Promise<StoredFile>>()

/** Creates a picture's thumbnail; uses the original if the picture can't be decoded. */
function createThumbnail({ file, copy }: OutgoingFile): Promise<StoredFile> {
  const { name, width, height } = copy!
  if (!runningCopies.has(name)) {
    runningCopies.set(name, (async () => {
      const made: StoredFile = { name, file: await resizePicture(file, width, height).catch(() => file), since: Date.now(), stays: true }
      createUrl(made)
      await put([made])
      return made
    })().finally(() => runningCopies.delete(name)))
  }
  return runningCopies.get(name)!
}

/** Stores files before the message that refers to them; their thumbnails follow. Rejects if the storage is full. */
export async function storeOutgoingFiles(files: OutgoingFile[]): Promise<void> {
  await put(files.map(outgoing => ({ ...outgoing, since: Date.now() })))
  files.forEach(createUrl)
  files.filter(({ copy }) => copy).forEach(outgoing => createThumbnail(outgoing).catch(error => console.debug('copy', error)))
}

/** Searches the storage for a file that was or will be uploaded, and returns its URL; empty if there is none. */
export async function findLocalUrl(name: string): Promise<string> {
  const kept = localUrls.get(name) ? undefined : await find(name).catch(error => console.debug('outbox', error))
  if (kept)
    createUrl(kept)
  else if (!localUrls.has(name) && !runningCopies.has(name))
    localUrls.set(name, '')
  return localUrls.get(name) ?? ''
}

/**
 * Returns the URL of a file that this device has uploaded or will upload: empty if it doesn't have the file, undefined
 * while searching.
 */
export function localUrlOf(name: string): string | undefined {
  if (!localUrls.has(name))
    findLocalUrl(name)
  return localUrls.get(name)
}

/** Returns those of the files, with their thumbnails, that the server doesn't have yet, ready for uploading. */
export async function prepareOutgoingFiles(names: string[]): Promise<StoredFile[]> {
  const packed = new Map<string, StoredFile>()
  for (const name of names) {
    const kept = await find(name)
    const copy = kept?.copy && (await find(kept.copy.name) ?? await createThumbnail(kept))
    for (const outgoing of [copy, kept]) {
      if (outgoing && !outgoing.sent && !packed.has(outgoing.name))
        packed.set(outgoing.name, outgoing.picture ? { ...outgoing, file: await getCompressImage(outgoing.file) } : outgoing)
    }
  }
  return [...packed.values()]
}

/** How long an open chat may still display the local copy after the upload */
const URL_LIFETIME_MS = 60_000

/** Releases a local copy; from now on the server's is displayed. */
function revokeUrl(name: string): void {
  const address = localUrls.get(name)
  localUrls.delete(name)
  if (address)
    URL.revokeObjectURL(address)
}

/** Releases all local copies in memory; they're created again when needed. */
export const revokeLocalUrls = (): void => [...localUrls.keys()].forEach(revokeUrl)

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Uploads prepared files. Rejects if any of them fails; a retry uploads only the missing ones. */
export async function uploadOutgoingFiles(bucket: string, files: StoredFile[], progress?: (share: number) => void, signal?: AbortSignal): Promise<void> {
  const totalBytes = sum(files.map(({ file }) => file.size))
  const uploadedBytes = files.map(() => 0)
  const sent = await Promise.allSettled(files.map(async (outgoing, index) => {
    await uploadFile(bucket, outgoing.file, outgoing.name, {
      signal,
      callerRetries: true,
      progressBack(share) {
        uploadedBytes[index] = share * outgoing.file.size
        progress?.(sum(uploadedBytes) / totalBytes)
      },
    })
    await (outgoing.stays ? put([{ ...outgoing, sent: true }]) : drop([outgoing.name]))
    if (!outgoing.stays)
      setTimeout(revokeUrl, URL_LIFETIME_MS, outgoing.name)
  }))
  const failed = sent.find(one => one.status === 'rejected')
  if (failed)
    throw failed.reason
}

/** Thumbnails are deleted after this time, and then loaded from the server. */
const THUMBNAIL_LIFETIME_MS = 30 * 86_400_000
/** Newer files are kept, because their message may not be stored yet. */
const MIN_AGE_MS = 3_600_000

/** Deletes unsent files that no message needs any more, and old thumbnails. */
export async function cleanUpOutbox(findWanted: () => Promise<Set<string>>): Promise<void> {
  const all: StoredFile[] = await read(FILES, store => store.getAll())
  const age = ({ since }: StoredFile) => Date.now() - since
  const unsent = all.filter(kept => !kept.sent && age(kept) > MIN_AGE_MS).map(({ name }) => name)
  const wanted = unsent.length ? await findWanted() : new Set()
  await drop([
    ...unsent.filter(name => !wanted.has(name)),
    ...all.filter(kept => kept.sent && age(kept) > THUMBNAIL_LIFETIME_MS).map(({ name }) => name),
  ])
}
