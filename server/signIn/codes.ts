import type { RequestContext } from '../kernel'
import { randomInt } from 'node:crypto'
import { now } from '../clock'
import { createRateLimiter } from '../rateLimiter'
import { Refusal } from '../refusal'
import { usersByTelephone } from '../world/people'
import { checkAttempt } from './attempts'
import { attemptSourceOf } from './sessions'

const LIFE_MS = 5 * 60_000
const MAX_KEPT = 100

/** At most ten codes an hour go to one telephone, however many captchas somebody solves. */
const limitCodes = createRateLimiter(10, 3600_000)
const digitsOf = (telephone: string) => telephone.replace(/\D/g, '').slice(-11)

export type CodePurpose = 'register' | 'forgot' | 'login' | 'kvtCode' | 'boundKvtCode' | 'qvplCode' | 'bankCard' | 'quickPay'

export interface SentCode {
  telephone: string
  purpose: CodePurpose
  code: string
  time: number
}

/** The codes sent lately, newest last; `/dev` shows them in place of text messages. */
export const sentCodes: SentCode[] = []

const validCodes = new Map<string, SentCode>()

/**
 * Sends a code, which replaces the last one. `about` is what it confirms, if not the telephone number itself. Codes
 * requested on the owner's own devices are counted separately, so that a stranger can't use up the limit.
 */
export function sendCode(purpose: CodePurpose, telephone: string, context: RequestContext, about = telephone): void {
  limitCodes(`${digitsOf(telephone)} ${attemptSourceOf(usersByTelephone(telephone).at(0)?.id, context)}`)
  const sent = { telephone, purpose, code: String(randomInt(1_000_000)).padStart(6, '0'), time: now() }
  validCodes.set(`${purpose} ${about}`, sent)
  sentCodes.push(sent)
  sentCodes.splice(0, sentCodes.length - MAX_KEPT)
}

/**
 * Checks a code and uses it up; returns the code's record. It's valid once, for five minutes. Wrong attempts count on
 * when a new code is sent. Pass `context` where the request needs no sign-in.
 */
export function redeemCode(purpose: CodePurpose, about: string, code: string, context?: RequestContext): SentCode {
  const key = `${purpose} ${about}`
  const sent = validCodes.get(key)
  if (!sent || now() - sent.time > LIFE_MS)
    throw new Refusal('验证码已失效，请重新获取')
  checkAttempt(`code ${key} ${context && attemptSourceOf(usersByTelephone(about).at(0)?.id, context)}`, sent.code === code, '验证码错误')
  validCodes.delete(key)
  return sent
}
