import { findFile, moveFileBetweenBuckets } from '../files/store'
import { Refusal } from '../refusal'

export const PUBLIC_FOLDER = 'merchants'
export const UPLOAD_FOLDER = 'storeOffline'

/** Returns a picture's folder and file name from its URL, which may have a signature. */
const parsePictureUrl = (url: unknown): [string, string] => {
  const [bucket = '', name = ''] = String(url).split(/[?#]/)[0].split('/').slice(-2).map(decodeURIComponent)
  return [bucket, name]
}

/** Returns a picture as "folder/name". Throws unless the user has uploaded it or the merchant already has it. */
function getOwnPicture(uid: number, existingPictures: readonly string[], url: unknown): string {
  const [bucket, name] = parsePictureUrl(url)
  const existingPicture = existingPictures.find(one => one === `${bucket}/${name}`)
  const uploadFolder = [UPLOAD_FOLDER, PUBLIC_FOLDER].find(one => findFile(one, name)?.uid === uid)
  if (!existingPicture && !uploadFolder)
    throw new Refusal('图片已失效，请重新上传')
  return existingPicture ?? `${uploadFolder}/${name}`
}

export const createOwnPictureResolver = (uid: number, existingPictures: readonly string[]) => (url: unknown) => getOwnPicture(uid, existingPictures, url)

/** Moves an uploaded picture to the public folder, if it isn't there yet; returns its new "folder/name". */
export function movePictureToPublicFolder(picture: string): string {
  const [bucket, name] = parsePictureUrl(picture)
  if (bucket === UPLOAD_FOLDER)
    moveFileBetweenBuckets(UPLOAD_FOLDER, name, PUBLIC_FOLDER)
  return `${bucket === UPLOAD_FOLDER ? PUBLIC_FOLDER : bucket}/${name}`
}
