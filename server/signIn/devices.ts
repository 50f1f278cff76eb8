import type { RequestContext } from '../kernel'
import type { Stored } from '../world/collection'
import { now } from '../clock'
import { defineCollection } from '../world/collection'

/** A device on which a user has signed in: an installed app or a browser, with its id in `cid` */
interface Installation extends Stored {
  uid: number
  cid: string
}

const installations = defineCollection<Installation>('installations')
const installationsOf = installations.index(installation => installation.uid)

export const hasSignedInOn = (uid: number, cid: string) => installationsOf(uid).some(installation => installation.cid === cid)

/**
 * Whether a password is enough to sign in on this device, without a code: on the account's first device, and on those
 * used before.
 */
export const isFirstOrKnownDevice = (uid: number, cid: string): boolean => !installationsOf(uid).length || hasSignedInOn(uid, cid)

export function rememberDevice(uid: number, cid: string): void {
  if (!hasSignedInOn(uid, cid))
    installations.add({ uid, cid })
}

const RESET_VALID_MS = 15 * 60_000
/**
 * Users who have reset their password with a code in the last 15 minutes, and on which device. The device is known by
 * its IP address and user agent, because the app doesn't send its installation id with that request.
 */
const recentResets = new Map<number, { origin: string, until: number }>()
const clientOf = ({ request }: RequestContext) => `${request.ip} ${request.headers['user-agent']}`

export function rememberRecentPasswordReset(uid: number, context: RequestContext): void {
  recentResets.set(uid, { origin: clientOf(context), until: now() + RESET_VALID_MS })
}

/**
 * Whether the user has just reset the password on this device, so that signing in there needs no second code. Returns
 * true only once for each reset.
 */
export function consumeRecentPasswordReset(uid: number, context: RequestContext): boolean {
  const reset = recentResets.get(uid)
  if (!reset || reset.origin !== clientOf(context))
    return false
  recentResets.delete(uid)
  return reset.until > now()
}
