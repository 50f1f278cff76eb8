import { findFile, moveFile } from '../files/store'
import { Refusal } from '../refusal'

/** The public folder of merchants' pictures */
export const PUBLIC_FOLDER = 'merchants'
export const UPLOAD_FOLDER = 'storeOffline'

/** Folder and name of a picture, from its URL with or without a signature */
const parsePictureUrl = (address: unknown): [string, string] => {
  const [bucket = '', name = ''] = String(address).split(/[?#]/)[0].split('/').slice(-2).map(decodeURIComponent)
  return [bucket, name]
}

/** Returns a picture as "bucket/name". Throws unless the user has uploaded it, or the merchant has it already (`known`). */
function findPicture(uid: number, known: readonly string[], address: unknown): string {
  const [bucket, name] = parsePictureUrl(address)
  const kept = known.find(one => one === `${bucket}/${name}`)
  const own = [UPLOAD_FOLDER, PUBLIC_FOLDER].find(one => findFile(one, name)?.uid === uid)
  if (!kept && !own)
    throw new Refusal('图片已失效，请重新上传')
  return kept ?? `${own}/${name}`
}

/** Creates the function that checks the pictures of one form. */
export const createPictureChecker = (uid: number, known: readonly string[]) => (address: unknown) => findPicture(uid, known, address)

/** Makes a picture public; returns its new "bucket/name". */
export function publishPicture(picture: string): string {
  const [bucket, name] = parsePictureUrl(picture)
  if (bucket === UPLOAD_FOLDER)
    moveFile(UPLOAD_FOLDER, name, PUBLIC_FOLDER)
  return `${bucket === UPLOAD_FOLDER ? PUBLIC_FOLDER : bucket}/${name}`
}
