import type { RequestContext } from '../kernel'
import type { Stored } from '../world/collection'
import { now } from '../clock'
import { defineCollection } from '../world/collection'

/** An installation on which the user has signed in */
interface Installation extends Stored {
  uid: number
  cid: string
}

const installations = defineCollection<Installation>('installations')
const installationsOf = installations.index(installation => installation.uid)

export const hasSignedInOn = (uid: number, cid: string) => installationsOf(uid).some(installation => installation.cid === cid)

/** Whether a password is enough to sign in on this installation: the account's first one, or one used before */
export const isTrustedDevice = (uid: number, cid: string): boolean => !installationsOf(uid).length || hasSignedInOn(uid, cid)

export function rememberDevice(uid: number, cid: string): void {
  if (!hasSignedInOn(uid, cid))
    installations.add({ uid, cid })
}

const PROOF_VALID_MS = 15 * 60_000
/**
 * Users who have just reset their password with a code, and from which device. Browsers are known by their cookie, but
 * an app doesn't send its installation id with that request.
 */
const proofs = new Map<number, { origin: string, until: number }>()
const clientOf = ({ request }: RequestContext) => `${request.ip} ${request.headers['user-agent']}`

export function rememberPasswordReset(uid: number, context: RequestContext): void {
  proofs.set(uid, { origin: clientOf(context), until: now() + PROOF_VALID_MS })
}

/** Whether this sign-in comes from the device that has just reset the password. It returns true only once. */
export function consumePasswordReset(uid: number, context: RequestContext): boolean {
  const proof = proofs.get(uid)
  if (!proof || proof.origin !== clientOf(context))
    return false
  proofs.delete(uid)
  return proof.until > now()
}
