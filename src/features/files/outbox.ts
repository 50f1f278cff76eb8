import type { PictureSize } from '@/platform/pictureSize'
import { shallowReactive } from 'vue'
import { uploadFile } from '@/api/file'
import { removePosition } from '@/common/removePosition'
import { database } from '@/db/currentDatabase'
import { getCompressImage, resizePicture } from '@/platform/compressPicture'
import { createIndexedDb, outboxDbNameOf } from '@/platform/indexedDb'

/** A file to be uploaded under the given name. This device stores it until the server has it. */
export interface OutgoingFile {
  name: string
  file: Blob
  /** Whether the file is a picture, which is compressed before uploading */
  picture?: boolean
  video?: boolean
  /** Size and name of the thumbnail, which is created from this picture and uploaded with it */
  copy?: PictureSize & { name: string }
  /** Whether this device keeps the file after uploading it, because it's displayed often */
  stays?: boolean
}

interface StoredFile extends OutgoingFile {
  since: number
  /** Whether the server has the file */
  sent?: boolean
}

const FILES = 'files'
const { read, write } = createIndexedDb(() => outboxDbNameOf(database().userId), { [FILES]: 'name' })
const findStoredFile = (name: string): Promise<StoredFile | undefined> => read(FILES, store => store.get(name))
const saveFiles = (files: StoredFile[]) => write(store => files.forEach(file => store(FILES).put(file)))
const deleteStoredFiles = (names: string[]) => write(store => names.forEach(name => store(FILES).delete(name)))

/**
 * URLs by which this device can display files without the server, by file name; empty for files that it doesn't have
 */
const localUrls = shallowReactive(new Map<string, string>())

function createLocalUrl({ name, file }: OutgoingFile): void {
  if (!localUrls.get(name))
    localUrls.set(name, URL.createObjectURL(file))
}

const runningThumbnails = new Map<string, Promise<StoredFile>>()

/** Creates and stores a picture's thumbnail; uses the original if the picture can't be decoded. */
function createThumbnail({ file, copy }: OutgoingFile): Promise<StoredFile> {
  const { name, width, height } = copy!
  if (!runningThumbnails.has(name)) {
    runningThumbnails.set(name, (async () => {
      const thumbnail: StoredFile = { name, file: await resizePicture(file, width, height).catch(() => removePosition(file)), since: Date.now(), stays: true }
      createLocalUrl(thumbnail)
      await saveFiles([thumbnail])
      return thumbnail
    })().finally(() => runningThumbnails.delete(name)))
  }
  return runningThumbnails.get(name)!
}

/**
 * Stores the files of a message on this device, before the message itself is stored. Thumbnails are created afterwards.
 * Rejects if the storage is full.
 */
export async function storeOutgoingFiles(files: OutgoingFile[]): Promise<void> {
  await saveFiles(files.map(outgoing => ({ ...outgoing, since: Date.now() })))
  files.forEach(createLocalUrl)
  files.filter(({ copy }) => copy).forEach(outgoing => createThumbnail(outgoing).catch(error => console.debug('copy', error)))
}

/**
 * Searches this device's storage for a file that was or will be uploaded. Returns the file's local URL; empty if the
 * device doesn't have the file.
 */
export async function findOutboxUrl(name: string): Promise<string> {
  const storedFile = localUrls.get(name) ? undefined : await findStoredFile(name).catch(error => console.debug('outbox', error))
  if (storedFile)
    createLocalUrl(storedFile)
  else if (!localUrls.has(name) && !runningThumbnails.has(name))
    localUrls.set(name, '')
  return localUrls.get(name) ?? ''
}

/**
 * Returns the local URL of a file that this device has uploaded or will upload. Empty if it doesn't have the file;
 * undefined while the storage is being searched, after which templates update.
 */
export function outboxUrlOf(name: string): string | undefined {
  if (!localUrls.has(name))
    findOutboxUrl(name)
  return localUrls.get(name)
}

/**
 * Compresses pictures, and removes where pictures and videos were taken. What the user sends as a file stays unchanged.
 */
async function prepareForUpload(outgoing: StoredFile): Promise<StoredFile> {
  const { file, picture, video } = outgoing
  return picture || video ? { ...outgoing, file: await removePosition(picture ? await getCompressImage(file) : file) } : outgoing
}

/**
 * Returns the files to upload, with their thumbnails and compressed pictures. Leaves out those that the server has
 * already.
 */
export async function prepareStoredFilesForUpload(names: string[]): Promise<StoredFile[]> {
  const preparedFiles = new Map<string, StoredFile>()
  for (const name of names) {
    const storedFile = await findStoredFile(name)
    const thumbnail = storedFile?.copy && (await findStoredFile(storedFile.copy.name) ?? await createThumbnail(storedFile))
    for (const outgoing of [thumbnail, storedFile]) {
      if (outgoing && !outgoing.sent && !preparedFiles.has(outgoing.name))
        preparedFiles.set(outgoing.name, await prepareForUpload(outgoing))
    }
  }
  return [...preparedFiles.values()]
}

/** How long an open chat may still display the local copy after the upload */
const URL_LIFETIME_MS = 60_000

/** Frees the memory of a file's local URL. If the file is still stored, a new URL is created when it's needed. */
function revokeUrl(name: string): void {
  const localUrl = localUrls.get(name)
  localUrls.delete(name)
  if (localUrl)
    URL.revokeObjectURL(localUrl)
}

/** Frees the memory of all local URLs; they're created again when needed. */
export const revokeOutboxUrls = (): void => [...localUrls.keys()].forEach(revokeUrl)

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/**
 * Uploads prepared files, and then deletes them from this device, except for thumbnails. Rejects if any upload fails; a
 * retry uploads only the missing files.
 */
export async function moveFilesToServer(bucket: string, files: StoredFile[], progress?: (share: number) => void, signal?: AbortSignal): Promise<void> {
  const totalBytes = sum(files.map(({ file }) => file.size))
  const uploadedBytes = files.map(() => 0)
  const results = await Promise.allSettled(files.map(async (outgoing, index) => {
    await uploadFile(bucket, outgoing.file, outgoing.name, {
      signal,
      callerRetries: true,
      progressBack(share) {
        uploadedBytes[index] = share * outgoing.file.size
        progress?.(sum(uploadedBytes) / totalBytes)
      },
    })
    await (outgoing.stays ? saveFiles([{ ...outgoing, sent: true }]) : deleteStoredFiles([outgoing.name]))
    if (!outgoing.stays)
      setTimeout(revokeUrl, URL_LIFETIME_MS, outgoing.name)
  }))
  const failed = results.find(one => one.status === 'rejected')
  if (failed)
    throw failed.reason
}

/** Uploaded thumbnails are deleted from this device after this time, and then displayed from the server. */
const THUMBNAIL_LIFETIME_MS = 30 * 86_400_000
/** Unsent files newer than this are never deleted, because their message may not be stored yet. */
const MIN_AGE_MS = 3_600_000

/** Deletes unsent files that no message needs any more, and old thumbnails. */
export async function cleanUpOutbox(findNeededNames: () => Promise<Set<string>>): Promise<void> {
  const all: StoredFile[] = await read(FILES, store => store.getAll())
  const age = ({ since }: StoredFile) => Date.now() - since
  const unsent = all.filter(kept => !kept.sent && age(kept) > MIN_AGE_MS).map(({ name }) => name)
  const neededNames = unsent.length ? await findNeededNames() : new Set()
  await deleteStoredFiles([
    ...unsent.filter(name => !neededNames.has(name)),
    ...all.filter(kept => kept.sent && age(kept) > THUMBNAIL_LIFETIME_MS).map(({ name }) => name),
  ])
}
