import type { Visit } from '../kernel'
import { randomInt } from 'node:crypto'
import { allowance } from '../allowance'
import { now } from '../clock'
import { Refusal } from '../refusal'
import { usersByTelephone } from '../world/people'
import { judge } from './attempts'
import { guesserOf } from './sessions'

const LIFE_MS = 5 * 60_000
const KEPT = 100

/** Nobody's telephone is flooded, however many puzzles somebody solves: so many codes an hour reach it. */
const mayReceive = allowance(10, 3600_000)
const digitsOf = (telephone: string) => telephone.replace(/\D/g, '').slice(-11)

export type CodePurpose = 'register' | 'forgot' | 'login' | 'kvtCode' | 'boundKvtCode' | 'qvplCode' | 'bankCard' | 'quickPay'

export interface SentCode {
  telephone: string
  purpose: CodePurpose
  code: string
  time: number
}

/** What the telephones of this world received, newest last */
export const sentCodes: SentCode[] = []

const open = new Map<string, SentCode>()

/**
 * A new code takes the place of the last one. `about`: what it confirms, where that is something else than the telephone.
 * What its owner's own devices ask for counts apart: no stranger keeps him from it.
 */
export function sendCode(purpose: CodePurpose, telephone: string, visit: Visit, about = telephone): void {
  mayReceive(`${digitsOf(telephone)} ${guesserOf(usersByTelephone(telephone).at(0)?.id, visit)}`)
  const sent = { telephone, purpose, code: String(randomInt(1_000_000)).padStart(6, '0'), time: now() }
  open.set(`${purpose} ${about}`, sent)
  sentCodes.push(sent)
  sentCodes.splice(0, sentCodes.length - KEPT)
}

/** A code serves once, for five minutes; answers where it went. Asking for a new one gives nobody more guesses. `visit`: anybody may try, for a telephone. */
export function takeCode(purpose: CodePurpose, about: string, code: string, visit?: Visit): SentCode {
  const key = `${purpose} ${about}`
  const sent = open.get(key)
  if (!sent || now() - sent.time > LIFE_MS)
    throw new Refusal('验证码已失效，请重新获取')
  judge(`code ${key} ${visit && guesserOf(usersByTelephone(about).at(0)?.id, visit)}`, sent.code === code, '验证码错误')
  open.delete(key)
  return sent
}
