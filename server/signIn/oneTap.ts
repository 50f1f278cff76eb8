import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { Refusal } from '../refusal'

/**
 * For one-tap sign-in: stands in for the mobile carrier, which issues a token for the telephone number of the SIM card.
 */
const TOKEN_VALID_MS = 60_000
const issuedTokens = new Map<string, { openid: string, telephone: string, until: number }>()

export function createOneTapToken(telephone: string) {
  const token = { accessToken: randomBytes(18).toString('base64url'), openid: randomBytes(9).toString('base64url') }
  issuedTokens.set(token.accessToken, { openid: token.openid, telephone, until: now() + TOKEN_VALID_MS })
  return token
}

export function redeemOneTapToken(accessToken: string, openid: string): string {
  const token = issuedTokens.get(accessToken)
  issuedTokens.delete(accessToken)
  if (!token || token.openid !== openid || token.until < now())
    throw new Refusal('一键登录已失效，请重试')
  return token.telephone
}
