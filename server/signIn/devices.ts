import type { Stored } from '../world/collection'
import { collection } from '../world/collection'

/** An installation that a user has proved to be his */
interface Installation extends Stored {
  uid: number
  cid: string
}

const installations = collection<Installation>('installations')
const installationsOf = installations.index(installation => installation.uid)

/** The first installation that an account signs in on needs no further proof. */
export function isUsual(uid: number, cid: string): boolean {
  const known = installationsOf(uid)
  return !known.length || known.some(installation => installation.cid === cid)
}

export function rememberDevice(uid: number, cid: string): void {
  if (!installationsOf(uid).some(installation => installation.cid === cid))
    installations.add({ uid, cid })
}
