import { findFile, moveFile } from '../files/store'
import { Refusal } from '../refusal'

/** Where everybody sees a merchant's pictures */
export const SHOWN = 'merchants'
export const SENT = 'storeOffline'

/** Its bucket and its name, wherever the address leads and however it is signed */
const partsOf = (address: unknown): [string, string] => {
  const [bucket = '', name = ''] = String(address).split(/[?#]/)[0].split('/').slice(-2).map(decodeURIComponent)
  return [bucket, name]
}

/** What somebody has sent for his shop, or what stands there already: nobody else's, and nothing that was never sent. */
function find(uid: number, known: readonly string[], address: unknown): string {
  const [bucket, name] = partsOf(address)
  const kept = known.find(one => one === `${bucket}/${name}`)
  const own = [SENT, SHOWN].find(one => findFile(one, name)?.uid === uid)
  if (!kept && !own)
    throw new Refusal('图片已失效，请重新上传')
  return kept ?? `${own}/${name}`
}

/** Names pictures as the world keeps them. */
export const pictureFinder = (uid: number, known: readonly string[]) => (address: unknown) => find(uid, known, address)

/** Shows a picture to everybody from now on. */
export function show(picture: string): string {
  const [bucket, name] = partsOf(picture)
  if (bucket === SENT)
    moveFile(SENT, name, SHOWN)
  return `${bucket === SENT ? SHOWN : bucket}/${name}`
}
