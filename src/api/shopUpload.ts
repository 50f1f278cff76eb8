import type { UploadKind } from './upload'
import type { AnyFile, StoredFile } from '@/common/fileKinds'
import type { ShopPicture, ShopUploadType } from '@/wire/upload'
import { storedFile } from '@/common/fileKinds'
import { readJson } from '@/common/json'
import { siteinfo } from '@/config/siteinfo'
import { hint_text, whileProgressing } from '@/frame/overlays'
import { getCompressImage } from '@/platform/shrink'
import { ApiError } from './client'
import { sendFiles } from './multipart'
import { withTicket } from './shop/client'
import { FAILED, UPLOADING } from './upload'

async function send(files: Blob[], type: ShopUploadType, progressBack?: (share: number) => void, signal?: AbortSignal): Promise<StoredFile[]> {
  const { status, text } = await withTicket(header => sendFiles(`${siteinfo.baseUrlShop}/base/pic/uploadImg`, header, {
    fields: { type: String(type) },
    files: files.map(file => ({ field: 'file', file })),
    progressBack,
    signal,
  }))
  const { code, data } = readJson<{ code?: number, data?: ShopPicture[] }>(text) ?? {}
  if (status !== 200 || code !== 0 || data?.length !== files.length)
    throw new Error(`the shop took no files: ${status} ${code}`)
  return data.map(({ picUrl }) => storedFile(picUrl))
}

/** Uploads what was picked to the shop, in one request, and leaves stored files as they are. The order stays. */
export async function upload_file_shop(files: readonly AnyFile[], type: ShopUploadType = 0, kind: UploadKind = 'image', showLoading = true): Promise<StoredFile[]> {
  const picked = files.filter(file => file.kind === 'local')
  if (!picked.length)
    return files as StoredFile[]
  let brokenOff: AbortSignal | undefined
  try {
    const work = async (tell?: (share: number) => void, signal?: AbortSignal) => {
      brokenOff = signal
      const packed = await Promise.all(picked.map(({ file }) => kind === 'image' ? getCompressImage(file) : file))
      return send(packed, type, tell, signal)
    }
    const uploaded = await (showLoading ? whileProgressing(UPLOADING, work) : work())
    return files.map(file => file.kind === 'stored' ? file : uploaded.shift()!)
  }
  catch (error) {
    if (showLoading && !brokenOff?.aborted)
      hint_text(FAILED[kind])
    // The user has read what failed: nothing else is said of it.
    throw error instanceof ApiError ? error : new ApiError(FAILED[kind], 0)
  }
}
