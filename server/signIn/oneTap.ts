import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { Refusal } from '../refusal'

/** Simulates the mobile carrier for one-tap sign-in, which knows the telephone number of the SIM card. */
const LIFE_MS = 60_000
const offers = new Map<string, { openid: string, telephone: string, until: number }>()

export function createOneTapToken(telephone: string) {
  const offer = { accessToken: randomBytes(18).toString('base64url'), openid: randomBytes(9).toString('base64url') }
  offers.set(offer.accessToken, { openid: offer.openid, telephone, until: now() + LIFE_MS })
  return offer
}

export function redeemOneTapToken(accessToken: string, openid: string): string {
  const offer = offers.get(accessToken)
  offers.delete(accessToken)
  if (!offer || offer.openid !== openid || offer.until < now())
    throw new Refusal('一键登录已失效，请重试')
  return offer.telephone
}
