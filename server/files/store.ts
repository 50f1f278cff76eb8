import type { MultipartFile } from '@fastify/multipart'
import type { Stored } from '../world/collection'
import type { User } from '../world/people'
import type { PictureFormat } from './points'
import { randomUUID } from 'node:crypto'
import { createWriteStream, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { siteinfo } from '@/config/siteinfo'
import { PICTURE_POINTS } from '@/wire/upload'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { collection } from '../world/collection'
import { pictureFormat } from './points'

/** On the disk a file is called by its id, so that no name leads out of the folder or over another file. */
export interface StoredFile extends Stored {
  bucket: string
  name: string
  type: string
  size: number
  /** A picture that is only to be saved: unpacked, it takes more than a phone has. */
  isHuge?: boolean
  /** Who sent it */
  uid: number
  createtime: number
}

const MB = 1024 * 1024
export const LARGEST = siteinfo.file_size * MB
export const LARGEST_PICTURE = siteinfo.img_size * MB

const files = collection<StoredFile>('files')
const filesByName = files.index(({ bucket, name }) => `${bucket}/${name}`)
export const sentFilesOf = files.index(({ uid }) => uid)
export const findFile = (bucket: string, name: string) => filesByName(`${bucket}/${name}`).at(0)

let folder = ''
const ARRIVING = 'arriving-'

export function openFiles(world: string): void {
  folder = resolve(world, 'files')
  mkdirSync(folder, { recursive: true })
  // Whose uploads were cut off by the last end sends them again.
  readdirSync(folder).filter(name => name.startsWith(ARRIVING)).forEach(name => rmSync(join(folder, name)))
}

export function clearFiles(): void {
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(folder, { recursive: true })
}

export const filesFolder = () => folder

export const pathOf = ({ id }: Readonly<StoredFile>) => join(folder, String(id))

/** A file that has arrived whole but has no name yet */
export interface Arrived {
  path: string
  type: string
  size: number
  /** Missing for what is no picture, whatever `type` says */
  picture?: PictureFormat
}

export async function receive(part: Pick<MultipartFile, 'file' | 'mimetype'>): Promise<Arrived> {
  const path = join(folder, ARRIVING + randomUUID())
  const target = createWriteStream(path)
  const isPicture = part.mimetype.startsWith('image/')
  let picture: PictureFormat | undefined
  try {
    await pipeline(part.file, target)
    if (part.file.truncated || (isPicture && target.bytesWritten > LARGEST_PICTURE))
      throw new Refusal('文件过大')
    picture = pictureFormat(path)
    if (isPicture && picture && picture.points > PICTURE_POINTS)
      throw new Refusal('图片尺寸过大')
  }
  catch (error) {
    rmSync(path, { force: true })
    throw error
  }
  return { path, type: part.mimetype, size: target.bytesWritten, picture }
}

export function discard({ path }: Arrived): void {
  rmSync(path, { force: true })
}

/** Refuses what can't stand for somebody or something: all who see it unpack it. */
export function ensurePicture({ size, picture }: Arrived, maxPoints: number): PictureFormat {
  if (!picture)
    throw new Refusal('请选择图片')
  if (size > LARGEST_PICTURE)
    throw new Refusal('文件过大')
  if (picture.points > maxPoints)
    throw new Refusal('图片尺寸过大')
  return picture
}

export function removeFile(file: Readonly<StoredFile>): void {
  files.remove(file.id)
  rmSync(pathOf(file), { force: true })
}

export function keep({ path, type, size, picture }: Arrived, bucket: string, name: string, owner: Pick<User, 'id'>): Readonly<StoredFile> {
  const earlier = findFile(bucket, name)
  const file = files.add({ bucket, name, type, size, uid: owner.id, createtime: now(), ...picture && picture.points > PICTURE_POINTS && { isHuge: true } })
  renameSync(path, pathOf(file))
  if (earlier)
    removeFile(earlier)
  return file
}

/** What stands for a user, under his id: face and backgrounds. Files that were sent belong to those who got them, too. */
export function dropFilesOf(uid: number): void {
  ['user-icon', 'user-banner', 'moment-wallpaper'].flatMap(bucket => findFile(bucket, String(uid)) ?? []).forEach(removeFile)
}

/** Gives a file another bucket; it keeps its name. */
export function moveFile(from: string, name: string, to: string): void {
  const file = findFile(from, name)
  if (file)
    files.change(file.id, { bucket: to })
}
