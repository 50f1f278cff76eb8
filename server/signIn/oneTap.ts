import { randomBytes } from 'node:crypto'
import { now } from '../clock'
import { Refusal } from '../refusal'

/**
 * How long a token for one-tap sign-in is valid. The server issues it in place of the mobile carrier, which knows the
 * telephone number of the SIM card.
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
