import type { AjaxOptions } from './client'
import type { UploadSign } from '@/wire/upload'
import { uploadSign } from '@/wire/upload'
import { ajax } from './client'

export type SignedUploadOptions = Pick<AjaxOptions, 'token' | 'progressBack' | 'signal' | 'quiet' | 'callerRetries'>

export async function getUploadSign(bucket: string, name: string, token?: string, attempt: Pick<AjaxOptions, 'quiet' | 'callerRetries'> = {}): Promise<UploadSign> {
  const { data } = await ajax({ reads: uploadSign, url: '/file/upload/sign', params: { bucket, name }, needToken: true, token, ...attempt })
  return data
}

/**
 * Uploads a file, such as chat media or an avatar, to the storage service under a name chosen by the app. The main
 * server signs the upload first.
 */
export async function uploadFile(bucket: string, file: Blob, name: string, { token, ...attempt }: SignedUploadOptions = {}): Promise<void> {
  const { host, parameters } = await getUploadSign(bucket, name, token, attempt)
  await ajax({ url: host, formData: parameters, file, ...attempt })
}
