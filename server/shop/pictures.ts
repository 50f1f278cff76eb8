import type { Visit } from '../kernel'
import { now } from '../clock'
import { originOf } from '../files/addresses'
import { findFile, moveFile } from '../files/store'
import { isSigned, sign } from '../world/secret'

/** What buyers and sellers send is nobody else's business: proofs of a damage, papers. Reviews show theirs to everybody. */
export const PRIVATE = 'shop'
const PUBLIC = 'goods-reviews'
const SHOWN_MS = 24 * 3600_000

const proofOf = (name: string, until: number) => `shop picture ${name} ${until}`

/** Where its owner sees a picture: whoever has the address may see it too, for a day. */
export function ownAddress(visit: Visit, name: string): string {
  const until = now() + SHOWN_MS
  return `${originOf(visit)}/shop/picture/${name}?until=${until}&signature=${sign(proofOf(name, until))}`
}

export const maySee = (name: string, until: number, signature: string): boolean => until > now() && isSigned(proofOf(name, until), signature)

const OWN = /\/shop\/picture\/([\w-]{36})(?:\?|$)/

/** The names of somebody's own pictures among the addresses he sends; any other is dropped. */
export const ownPictures = (uid: number, addresses: readonly unknown[]): string[] =>
  addresses.flatMap((address) => {
    const name = OWN.exec(String(address))?.[1] ?? ''
    return findFile(PRIVATE, name)?.uid === uid ? name : []
  })

/** Shows a picture to everybody from now on. Answers its path. */
export function publish(name: string): string {
  moveFile(PRIVATE, name, PUBLIC)
  return `/file/${PUBLIC}/${name}`
}
