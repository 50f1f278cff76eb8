import type { Stored } from '../world/collection'
import { collection } from '../world/collection'

/** An installation that a user has proved to be his */
interface Installation extends Stored {
  uid: number
  cid: string
}

const installations = collection<Installation>('installations')
const installationsOf = installations.index(installation => installation.uid)

export const isRemembered = (uid: number, cid: string) => installationsOf(uid).some(installation => installation.cid === cid)

/** The first installation that an account signs in on needs no further proof. */
export const isUsual = (uid: number, cid: string): boolean => !installationsOf(uid).length || isRemembered(uid, cid)

export function rememberDevice(uid: number, cid: string): void {
  if (!isRemembered(uid, cid))
    installations.add({ uid, cid })
}
