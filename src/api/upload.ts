import type { AnyFile, LocalFile, StoredFile } from '@/common/files'
import type { UploadedFile, UploadFolder } from '@/wire/upload'
import { getFileType } from '@/common/files'
import { createRandomId } from '@/common/ids'
import { removePosition } from '@/common/removePosition'
import { siteinfo } from '@/config/siteinfo'
import { hint_text, withProgressMask } from '@/frame/overlays'
import { getCompressImage } from '@/platform/compressPicture'
import { useUser } from '@/store/user'
import { UPLOAD_FOLDERS, uploadedFile } from '@/wire/upload'
import { ajax } from './client'

export type UploadKind = 'image' | 'video'

export interface UploadResult extends StoredFile, UploadedFile {
  /** The path of the file on the server, such as "/bucket/name" */
  min_url: string
}

export const UPLOADING = '上传中...'
export const UPLOAD_FAILED = { image: '上传图片失败', video: '上传视频失败' }

const sumOf = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

const EXTENSIONS: Record<string, string> = { 'image/jpeg': '.jpg', 'image/png': '.png' }

/** Compresses the file if it is a picture, removes where it was taken, and gives it a unique name. */
async function prepareUpload({ file, name }: LocalFile, kind: UploadKind): Promise<{ name: string, file: Blob }> {
  const compressed = kind === 'image' ? await getCompressImage(file) : file
  const extension = compressed === file && name.includes('.') ? getFileType(name) : EXTENSIONS[compressed.type] ?? ''
  return { name: createRandomId() + extension, file: await removePosition(compressed) }
}

/**
 * Converts a stored file to an upload result. A file that an earlier attempt has uploaded keeps its name, because a
 * retry must send the same content.
 */
function toUploadResult(file: StoredFile): UploadResult {
  if ('min_url' in file)
    return file as UploadResult
  const { url } = file
  const [bucket = '', name = ''] = new URL(url, siteinfo.baseUrl).pathname.split('/').slice(-2)
  return { kind: 'stored', url, bucket, name, min_url: `/${bucket}/${name}` }
}

/** The uploaded files by folder, so that a retry after a later error doesn't upload them again */
const uploaded: Record<string, WeakMap<Blob, UploadResult>> = Object.fromEntries(UPLOAD_FOLDERS.map(folder => [folder, new WeakMap()]))

async function uploadFiles(files: LocalFile[], folder: UploadFolder, kind: UploadKind): Promise<void> {
  let cancelSignal: AbortSignal | undefined
  try {
    await withProgressMask(UPLOADING, async (onProgress, signal) => {
      cancelSignal = signal
      const prepared = await Promise.all(files.map(file => prepareUpload(file, kind)))
      const bytes = sumOf(prepared.map(({ file }) => file.size))
      const sentBytes = prepared.map(() => 0)
      await Promise.all(prepared.map(async ({ name, file }, index) => {
        const { data } = await ajax({ reads: uploadedFile, url: `/inner/file/upload/${folder}`, file, name, needToken: true, header: { Authorization: useUser().token }, quiet: true, signal, progressBack(share) {
          sentBytes[index] = share * file.size
          onProgress(sumOf(sentBytes) / bytes)
        } })
        uploaded[folder].set(files[index].file, { ...data, kind: 'stored', min_url: `/${data.bucket}/${data.name}` })
      }))
    })
  }
  catch (error) {
    if (!cancelSignal?.aborted)
      hint_text(UPLOAD_FAILED[kind])
    throw error
  }
}

/** Uploads picked files and returns all files in the given order; those that are stored already stay as they are. */
export async function upload_file(files: readonly AnyFile[], folder: UploadFolder, kind: UploadKind = 'image'): Promise<UploadResult[]> {
  const missing = files.filter(file => file.kind === 'local').filter(({ file }) => !uploaded[folder].has(file))
  if (missing.length)
    await uploadFiles(missing, folder, kind)
  return files.map(file => file.kind === 'stored' ? toUploadResult(file) : uploaded[folder].get(file.file)!)
}
