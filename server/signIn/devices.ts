import type { Visit } from '../kernel'
import type { Stored } from '../world/collection'
import { now } from '../clock'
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

const PROOF_MS = 15 * 60_000
/** Who has just proved a telephone, and from where. Browsers are known by their cookie, but an app that sets a password doesn't say which installation it is. */
const proofs = new Map<number, { origin: string, until: number }>()
const originOf = ({ request }: Visit) => `${request.ip} ${request.headers['user-agent']}`

export function noteProof(uid: number, visit: Visit): void {
  proofs.set(uid, { origin: originOf(visit), until: now() + PROOF_MS })
}

/** Whether the next sign-in comes from there. A proof serves once. */
export function takeProof(uid: number, visit: Visit): boolean {
  const proof = proofs.get(uid)
  if (!proof || proof.origin !== originOf(visit))
    return false
  proofs.delete(uid)
  return proof.until > now()
}
