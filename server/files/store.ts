import type { MultipartFile } from '@fastify/multipart'
import type { Stored } from '../world/collection'
import type { User } from '../world/people'
import type { PictureFormat } from './pictureFormat'
import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { siteinfo } from '@/config/siteinfo'
import { MAX_PICTURE_PIXELS } from '@/wire/upload'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { defineCollection } from '../world/collection'
import { detectPictureFormatAndPixelCount } from './pictureFormat'

/**
 * An uploaded file. On disk its name is its id, so that no user-supplied name can overwrite another file or leave the
 * folder.
 */
export interface StoredFile extends Stored {
  bucket: string
  name: string
  type: string
  size: number
  /** Whether the file is a picture with too many pixels to display; it can only be downloaded. */
  isHuge?: boolean
  /** Id of the user who uploaded the file */
  uid: number
  createtime: number
}

const MB = 1024 * 1024
export const MAX_FILE_SIZE = siteinfo.file_size * MB
export const MAX_PICTURE_SIZE = siteinfo.img_size * MB

const files = defineCollection<StoredFile>('files')
const filesByName = files.index(({ bucket, name }) => `${bucket}/${name}`)
export const filesUploadedBy = files.index(({ uid }) => uid)
export const findFile = (bucket: string, name: string) => filesByName(`${bucket}/${name}`).at(0)

let folder = ''
const UPLOAD_PREFIX = 'arriving-'

/** Creates the folder for uploaded files if it's missing, and deletes interrupted uploads from it. */
export function prepareFilesFolder(world: string): void {
  folder = resolve(world, 'files')
  mkdirSync(folder, { recursive: true })
  // Deletes uploads that were interrupted when the server stopped; the apps send them again.
  readdirSync(folder).filter(name => name.startsWith(UPLOAD_PREFIX)).forEach(name => rmSync(join(folder, name)))
}

export function clearFilesFolder(): void {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
}

export const filesFolder = () => folder

export const diskPathOf = ({ id }: Readonly<StoredFile>) => join(folder, String(id))

/** A complete upload that isn't stored under a name yet */
export interface ReceivedFile {
  path: string
  type: string
  size: number
  /** Format and number of pixels, if the content is a picture, whatever `type` says */
  picture?: PictureFormat
}

/**
 * Saves an upload in a temporary file, and throws if it's too large. Nobody can open the file until
 * `storeOrReplaceFile` has given it a name; `discardUpload` deletes it.
 */
export async function saveUploadToTempFile(part: Pick<MultipartFile, 'file' | 'mimetype'>): Promise<ReceivedFile> {
  const path = join(folder, UPLOAD_PREFIX + randomUUID())
  const target = createWriteStream(path)
  const isPicture = part.mimetype.startsWith('image/')
  let picture: PictureFormat | undefined
  try {
    await pipeline(part.file, target)
    if (part.file.truncated || (isPicture && target.bytesWritten > MAX_PICTURE_SIZE))
      throw new Refusal('文件过大')
    picture = detectPictureFormatAndPixelCount(path)
    if (isPicture && picture && picture.pixels > MAX_PICTURE_PIXELS)
      throw new Refusal('图片尺寸过大')
  }
  catch (error) {
    rmSync(path, { force: true })
    throw error
  }
  return { path, type: part.mimetype, size: target.bytesWritten, picture }
}

export function discardUpload({ path }: ReceivedFile): void {
  rmSync(path, { force: true })
}

/**
 * Throws unless an upload is a picture of at most `maxPixels` and within the size limit: everybody who sees an avatar
 * has to load it. Returns its format.
 */
export function ensureValidPicture({ size, picture }: ReceivedFile, maxPixels: number): PictureFormat {
  if (!picture)
    throw new Refusal('请选择图片')
  if (size > MAX_PICTURE_SIZE)
    throw new Refusal('文件过大')
  if (picture.pixels > maxPixels)
    throw new Refusal('图片尺寸过大')
  return picture
}

export function removeFile(file: Readonly<StoredFile>): void {
  files.remove(file.id)
  rmSync(diskPathOf(file), { force: true })
}

export function storeOrReplaceFile({ path, type, size, picture }: ReceivedFile, bucket: string, name: string, owner: Pick<User, 'id'>): Readonly<StoredFile> {
  const earlier = findFile(bucket, name)
  const file = files.add({ bucket, name, type, size, uid: owner.id, createtime: now(), ...picture && picture.pixels > MAX_PICTURE_PIXELS && { isHuge: true } })
  renameSync(path, diskPathOf(file))
  if (earlier)
    removeFile(earlier)
  return file
}

/** Deletes a user's avatar and background pictures. Files sent to others stay. */
export function removeUserProfilePictures(uid: number): void {
  ['user-icon', 'user-banner', 'moment-wallpaper'].flatMap(bucket => findFile(bucket, String(uid)) ?? []).forEach(removeFile)
}

/** Moves a file to another folder, under the same name. Does nothing if the file doesn't exist. */
export function moveFileBetweenBuckets(from: string, name: string, to: string): void {
  const file = findFile(from, name)
  if (file)
    files.change(file.id, { bucket: to })
}
