import type { RequestContext } from '../kernel'
import { now } from '../clock'
import { findFile, moveFileBetweenBuckets } from '../files/store'
import { originOf } from '../files/urls'
import { isValidSignature, signText } from '../world/secret'

/**
 * The private folder for pictures from buyers and sellers, such as documents. Pictures of reviews move to the public
 * folder.
 */
export const PRIVATE_FOLDER = 'shop'
const PUBLIC_FOLDER = 'goods-reviews'
const URL_VALID_MS = 24 * 3600_000

const textToSign = (name: string, until: number) => `shop picture ${name} ${until}`

/** Returns a signed URL of a private picture. For a day, everybody who has the URL can open the picture. */
export function createSignedPictureUrl(context: RequestContext, name: string): string {
  const until = now() + URL_VALID_MS
  return `${originOf(context)}/shop/picture/${name}?until=${until}&signature=${signText(textToSign(name, until))}`
}

export const isValidPictureSignature = (name: string, until: number, signature: string): boolean => until > now() && isValidSignature(textToSign(name, until), signature)

const PRIVATE_URL = /\/shop\/picture\/([\w-]{36})(?:\?|$)/

/**
 * Returns the names of those pictures in a list of URLs that are private and uploaded by the user; ignores all others.
 */
export const extractUploadNamesOfUser = (uid: number, addresses: readonly unknown[]): string[] =>
  addresses.flatMap((address) => {
    const name = PRIVATE_URL.exec(String(address))?.[1] ?? ''
    return findFile(PRIVATE_FOLDER, name)?.uid === uid ? name : []
  })

/** Moves a review's picture from the private to the public folder; returns its new path. */
export function publishReviewPicture(name: string): string {
  moveFileBetweenBuckets(PRIVATE_FOLDER, name, PUBLIC_FOLDER)
  return `/file/${PUBLIC_FOLDER}/${name}`
}
