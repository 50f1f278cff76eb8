import type { AnyFile, LocalFile, StoredFile } from '@/common/fileKinds'
import type { UploadedFile, UploadFolder } from '@/wire/upload'
import { getFileType } from '@/common/fileKinds'
import { uniqueName } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { hint_text, whileProgressing } from '@/frame/overlays'
import { getCompressImage } from '@/platform/shrink'
import { useUser } from '@/store/user'
import { UPLOAD_FOLDERS, uploadedFile } from '@/wire/upload'
import { ajax } from './client'

export type UploadKind = 'image' | 'video'

export interface UploadResult extends StoredFile, UploadedFile {
  /** "/bucket/name" */
  min_url: string
}

export const UPLOADING = '上传中...'
export const FAILED = { image: '上传图片失败', video: '上传视频失败' }

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

const NEW_ENDINGS: Record<string, string> = { 'image/jpeg': '.jpg', 'image/png': '.png' }

/** What leaves: pictures light enough, under a name that nobody else has */
async function pack({ file, name }: LocalFile, kind: UploadKind): Promise<{ name: string, file: Blob }> {
  const packed = kind === 'image' ? await getCompressImage(file) : file
  const ending = packed === file && name.includes('.') ? getFileType(name) : NEW_ENDINGS[packed.type] ?? ''
  return { name: uniqueName() + ending, file: packed }
}

/** A file that the server holds already, told as an upload tells it. One of an earlier try keeps its name: what is sent again must be the same. */
function known(file: StoredFile): UploadResult {
  if ('min_url' in file)
    return file as UploadResult
  const { url } = file
  const [bucket = '', name = ''] = new URL(url, siteinfo.baseUrl).pathname.split('/').slice(-2)
  return { kind: 'stored', url, bucket, name, min_url: `/${bucket}/${name}` }
}

/** What the server has taken by now: whoever tries again, because the next step failed, sends none of it twice. */
const taken: Record<string, WeakMap<Blob, UploadResult>> = Object.fromEntries(UPLOAD_FOLDERS.map(folder => [folder, new WeakMap()]))

async function send(files: LocalFile[], folder: UploadFolder, kind: UploadKind): Promise<void> {
  let brokenOff: AbortSignal | undefined
  try {
    await whileProgressing(UPLOADING, async (tell, signal) => {
      brokenOff = signal
      const parcels = await Promise.all(files.map(file => pack(file, kind)))
      const bytes = sum(parcels.map(({ file }) => file.size))
      const left = parcels.map(() => 0)
      await Promise.all(parcels.map(async ({ name, file }, index) => {
        const { data } = await ajax({ reads: uploadedFile, url: `/inner/file/upload/${folder}`, file, name, needToken: true, header: { Authorization: useUser().token }, quiet: true, signal, progressBack(share) {
          left[index] = share * file.size
          tell(sum(left) / bytes)
        } })
        taken[folder].set(files[index].file, { ...data, kind: 'stored', min_url: `/${data.bucket}/${data.name}` })
      }))
    })
  }
  catch (error) {
    if (!brokenOff?.aborted)
      hint_text(FAILED[kind])
    throw error
  }
}

/** Uploads what was picked and leaves stored files as they are. The answer keeps the order of the files given. */
export async function upload_file(files: readonly AnyFile[], folder: UploadFolder, kind: UploadKind = 'image'): Promise<UploadResult[]> {
  const missing = files.filter(file => file.kind === 'local').filter(({ file }) => !taken[folder].has(file))
  if (missing.length)
    await send(missing, folder, kind)
  return files.map(file => file.kind === 'stored' ? known(file) : taken[folder].get(file.file)!)
}
