import type { UploadSign } from '@/wire/upload'
import { uploadSign } from '@/wire/upload'
import { ajax } from './client'

export interface SignedUpload {
  /** Sent in place of the signed-in user's */
  token?: string
  progressBack?: (share: number) => void
  signal?: AbortSignal
}

export async function getUploadSign(bucket: string, name: string, token?: string): Promise<UploadSign> {
  const { data } = await ajax({ reads: uploadSign, url: '/file/upload/sign', params: { bucket, name }, needToken: true, token })
  return data
}

/** Stores a file under a name that the app chose: chat media, avatars. */
export async function uploadFile(bucket: string, file: Blob, name: string, { token, ...progress }: SignedUpload = {}): Promise<void> {
  const { host, parameters } = await getUploadSign(bucket, name, token)
  await ajax({ url: host, formData: parameters, file, ...progress })
}
