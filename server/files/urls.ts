import type { RequestContext } from '../kernel'
import { removeLoneSurrogates } from '@/common/untrusted'
import { now } from '../clock'
import { isValidSignature, signText } from '../world/secret'

export const originOf = ({ request }: RequestContext) => `${request.protocol}://${request.host}`

/**
 * Folders whose files can only be opened with a signed URL, which expires: the documents and photos that merchants send
 * with their application
 */
const PRIVATE_BUCKETS = new Set(['storeOffline'])
export const isPrivateBucket = (bucket: string) => PRIVATE_BUCKETS.has(bucket)

const URL_VALID_MS = 30 * 60_000
const textToSign = (bucket: string, name: string, until: number) => `file ${bucket}/${name} ${until}`

function createSignature(bucket: string, name: string): string {
  const until = now() + URL_VALID_MS
  return `?until=${until}&signature=${signText(textToSign(bucket, name, until))}`
}

export const isValidUrlSignature = (bucket: string, name: string, until: number, signature: string): boolean =>
  until > now() && isValidSignature(textToSign(bucket, name, until), signature)

/**
 * Returns the URL of a file, on the server address that the app has used. Bucket and name may come from users, because
 * this URL doesn't open private files.
 */
export const publicFileUrl = (context: RequestContext, bucket: string, name: string) =>
  `${originOf(context)}/file/${encodeURIComponent(removeLoneSurrogates(bucket))}/${encodeURIComponent(removeLoneSurrogates(name))}`

/**
 * Like `publicFileUrl`, but the URL also opens private files, for half an hour. Use it only for users who may see the
 * file.
 */
export const signedFileUrl = (context: RequestContext, bucket: string, name: string) =>
  publicFileUrl(context, bucket, name) + (isPrivateBucket(bucket) ? createSignature(bucket, name) : '')

export const avatarUrl = (context: RequestContext, uid: number) => publicFileUrl(context, 'user-icon', String(uid))
