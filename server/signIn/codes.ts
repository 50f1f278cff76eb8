import type { RequestContext } from '../kernel'
import { randomInt } from 'node:crypto'
import process from 'node:process'
import { now } from '../clock'
import { createRateLimiter } from '../rateLimiter'
import { Refusal } from '../refusal'
import { usersByTelephone } from '../world/people'
import { ensureRightAndNotLocked } from './attempts'
import { knownDeviceIdOrOthers } from './sessions'

const VALID_MS = 5 * 60_000
const MAX_LISTED_CODES = 100

/**
 * At most ten codes an hour are sent to a telephone number for each browser that its owner has signed in with, and ten
 * for all other devices together. Phone apps count as others: they request codes without their installation id.
 */
const limitCodes = createRateLimiter(10, 3600_000)
const digitsOf = (telephone: string) => telephone.replace(/\D/g, '').slice(-11)

export type CodePurpose = 'register' | 'forgot' | 'login' | 'kvtCode' | 'boundKvtCode' | 'qvplCode' | 'bankCard' | 'quickPay'

export interface SentCode {
  telephone: string
  purpose: CodePurpose
  code: string
  time: number
}

/** The latest verification codes, newest last, which `/dev` displays */
export const sentCodes: SentCode[] = []

const validCodes = new Map<string, SentCode>()

/**
 * Creates a verification code, which replaces the last one for the same purpose and subject. No text message is sent:
 * `/dev` displays the code, and without that panel the server prints it for whoever runs it. `subject` is what the code
 * confirms, if not the telephone number itself.
 */
export function sendCode(purpose: CodePurpose, telephone: string, context: RequestContext, subject = telephone): void {
  limitCodes(`${digitsOf(telephone)} ${knownDeviceIdOrOthers(usersByTelephone(telephone).at(0)?.id, context)}`)
  const sent = { telephone, purpose, code: String(randomInt(1_000_000)).padStart(6, '0'), time: now() }
  validCodes.set(`${purpose} ${subject}`, sent)
  sentCodes.push(sent)
  sentCodes.splice(0, sentCodes.length - MAX_LISTED_CODES)
  if (process.env.NODE_ENV === 'production')
    console.log(`  验证码 ${sent.code}    ${telephone}`)
}

/**
 * Throws unless `code` is the last one sent for this purpose and subject, at most five minutes ago; otherwise uses it
 * up and returns its record. A new code doesn't reset the number of wrong attempts. With `context`, they are counted
 * separately for each device that the owner has used, so that strangers can't lock the owner out.
 */
export function redeemCode(purpose: CodePurpose, subject: string, code: string, context?: RequestContext): SentCode {
  const key = `${purpose} ${subject}`
  const sent = validCodes.get(key)
  if (!sent || now() - sent.time > VALID_MS)
    throw new Refusal('验证码已失效，请重新获取')
  ensureRightAndNotLocked(`code ${key} ${context && knownDeviceIdOrOthers(usersByTelephone(subject).at(0)?.id, context)}`, sent.code === code, '验证码错误')
  validCodes.delete(key)
  return sent
}
