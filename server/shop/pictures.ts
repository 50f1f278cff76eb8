import type { RequestContext } from '../kernel'
import { now } from '../clock'
import { findFile, moveFile } from '../files/store'
import { originOf } from '../files/urls'
import { isValidSignature, signText } from '../world/secret'

/** The private folder for pictures from buyers and sellers, such as documents. Review pictures are moved to the public one. */
export const PRIVATE_FOLDER = 'shop'
const PUBLIC_FOLDER = 'goods-reviews'
const URL_VALID_MS = 24 * 3600_000

const textToSign = (name: string, until: number) => `shop picture ${name} ${until}`

/** Returns the URL of a private picture. It works for a day, for everybody who has it. */
export function privatePictureUrl(context: RequestContext, name: string): string {
  const until = now() + URL_VALID_MS
  return `${originOf(context)}/shop/picture/${name}?until=${until}&signature=${signText(textToSign(name, until))}`
}

export const isValidPictureUrl = (name: string, until: number, signature: string): boolean => until > now() && isValidSignature(textToSign(name, until), signature)

const PRIVATE_URL = /\/shop\/picture\/([\w-]{36})(?:\?|$)/

/** Returns the names of the user's own private pictures from a list of URLs, and ignores all others. */
export const findOwnPictureNames = (uid: number, addresses: readonly unknown[]): string[] =>
  addresses.flatMap((address) => {
    const name = PRIVATE_URL.exec(String(address))?.[1] ?? ''
    return findFile(PRIVATE_FOLDER, name)?.uid === uid ? name : []
  })

/** Makes a picture public; returns its new path. */
export function publishPicture(name: string): string {
  moveFile(PRIVATE_FOLDER, name, PUBLIC_FOLDER)
  return `/file/${PUBLIC_FOLDER}/${name}`
}
