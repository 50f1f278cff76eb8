import type { Visit } from '../kernel'
import { wholeText } from '@/common/foreign'
import { now } from '../clock'
import { isSigned, sign } from '../world/secret'

export const originOf = ({ request }: Visit) => `${request.protocol}://${request.host}`

/** Papers and whatever else comes with an application: only who was given an address sees it, for a while. */
const CLOSED = new Set(['storeOffline'])
export const isClosed = (bucket: string) => CLOSED.has(bucket)

const OPEN_MS = 30 * 60_000
const proofOf = (bucket: string, name: string, until: number) => `file ${bucket}/${name} ${until}`

function keyOf(bucket: string, name: string): string {
  const until = now() + OPEN_MS
  return `?until=${until}&signature=${sign(proofOf(bucket, name, until))}`
}

export const opens = (bucket: string, name: string, until: number, signature: string): boolean =>
  until > now() && isSigned(proofOf(bucket, name, until), signature)

/** Where the app that asks finds a file. Names that users send may stand in it: it opens nothing that is closed. */
export const addressOf = (visit: Visit, bucket: string, name: string) =>
  `${originOf(visit)}/file/${encodeURIComponent(wholeText(bucket))}/${encodeURIComponent(wholeText(name))}`

/** The same for somebody who may see the file, even if it is closed to others */
export const openAddressOf = (visit: Visit, bucket: string, name: string) =>
  addressOf(visit, bucket, name) + (isClosed(bucket) ? keyOf(bucket, name) : '')

export const avatarOf = (visit: Visit, uid: number) => addressOf(visit, 'user-icon', String(uid))
