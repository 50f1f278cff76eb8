import type { RequestContext } from '../kernel'
import { removeLoneSurrogates } from '@/common/untrusted'
import { now } from '../clock'
import { isValidSignature, signText } from '../world/secret'

export const originOf = ({ request }: RequestContext) => `${request.protocol}://${request.host}`

/** Private folders, such as the documents of an application: their files need a signed URL, which expires. */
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
 * The URL of a file, for the app that sent the request. Bucket and name may come from users, because this never gives
 * access to private files.
 */
export const fileUrl = (context: RequestContext, bucket: string, name: string) =>
  `${originOf(context)}/file/${encodeURIComponent(removeLoneSurrogates(bucket))}/${encodeURIComponent(removeLoneSurrogates(name))}`

/** Like `fileUrl`, but also gives access to a private file for a while. Only for users who may see it. */
export const signedFileUrl = (context: RequestContext, bucket: string, name: string) =>
  fileUrl(context, bucket, name) + (isPrivateBucket(bucket) ? createSignature(bucket, name) : '')

export const avatarUrl = (context: RequestContext, uid: number) => fileUrl(context, 'user-icon', String(uid))
