/*
 * Uploads the locally picked files among a list to the shop and returns the whole list as stored
 * files. Pictures are compressed, position data is removed, and the results go out together in one
 * multipart request with the shop ticket. The pictures in the response are matched to the files by
 * position alone, so every step has to keep their order and number.
 */
import type { UploadKind } from './upload'
import type { AnyFile, StoredFile } from '@/common/files'
import type { ShopPicture, ShopUploadType } from '@/wire/upload'
import { toStoredFile } from '@/common/files'
import { tryParseJson } from '@/common/json'
import { removePosition } from '@/common/removePosition'
import { siteinfo } from '@/config/siteinfo'
import { hint_text, withProgressMask } from '@/frame/overlays'
import { getCompressImage } from '@/platform/compressPicture'
import { ApiError } from './client'
import { sendMultipartRequest } from './sendMultipartRequest'
import { sendWithShopTicket } from './shop/client'
import { UPLOAD_FAILED, UPLOADING } from './upload'

async function uploadToShop(files: Blob[], type: ShopUploadType, progressBack?: (share: number) => void, signal?: AbortSignal): Promise<StoredFile[]> {
  // The request is built in a callback because it may be sent twice, the second time with the
  // headers of a new ticket.
  const { status, text } = await sendWithShopTicket(header => sendMultipartRequest(`${siteinfo.baseUrlShop}/base/pic/uploadImg`, header, {
    fields: { type: String(type) },
    files: files.map(file => ({ field: 'file', file })),
    progressBack,
    signal,
  }))
  const { code, data } = tryParseJson<{ code?: number, data?: ShopPicture[] }>(text) ?? {}
  // One missing picture fails the whole upload: with 3 files and 2 pictures, nobody could tell
  // which file is missing. A response that isn't JSON leaves `code` undefined and fails here, too.
  if (status !== 200 || code !== 0 || data?.length !== files.length)
    throw new Error(`the shop took no files: ${status} ${code}`)
  return data.map(({ picUrl }) => toStoredFile(picUrl))
}

/**
 * Uploads picked files to the shop in one request. Returns all files in the given order; those that are stored already
 * stay as they are.
 */
export async function upload_file_shop(files: readonly AnyFile[], type: ShopUploadType = 0, kind: UploadKind = 'image', showLoading = true): Promise<StoredFile[]> {
  const picked = files.filter(file => file.kind === 'local')
  if (!picked.length)
    return files as StoredFile[]
  let cancelSignal: AbortSignal | undefined
  try {
    const work = async (onProgress?: (share: number) => void, signal?: AbortSignal) => {
      // Kept outside of `work` so that the `catch` below can tell a cancelled upload from a failed
      // one.
      cancelSignal = signal
      // The position is removed last, from the data that is actually sent. `Promise.all` keeps the
      // order of `picked`, and one file that can't be prepared stops the upload.
      const prepared = await Promise.all(picked.map(async ({ file }) => removePosition(kind === 'image' ? await getCompressImage(file) : file)))
      return uploadToShop(prepared, type, onProgress, signal)
    }
    const uploaded = await (showLoading ? withProgressMask(UPLOADING, work) : work())
    // For stored A, local B, stored C and local D, `uploaded` holds b and d, and the result is A,
    // b, C, d. `shift()` can't run out, because `uploadToShop` has compared the counts.
    return files.map(file => file.kind === 'stored' ? file : uploaded.shift()!)
  }
  catch (error) {
    // Without `showLoading`, the failure stays silent here, and only the rejection tells the
    // caller.
    if (showLoading && !cancelSignal?.aborted)
      hint_text(UPLOAD_FAILED[kind])
    // The caller shows nothing more for an `ApiError`, because the user has already been told.
    throw error instanceof ApiError ? error : new ApiError(UPLOAD_FAILED[kind], 0)
  }
}
