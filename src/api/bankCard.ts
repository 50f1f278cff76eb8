import type { CodeRequest } from '@/wire/login'
import { ajax } from './client'

const sendCode = (purpose: string) => (request: CodeRequest) => ajax({ url: `/fastPay/messageType/${purpose}`, method: 'POST', data: request, isJson: true, needToken: true })

/** Sends the code that confirms a new bank card. */
export const messageTypeA1001 = sendCode('A1001')
/** Sends the code that confirms a payment by card. */
export const messageTypeA2003 = sendCode('A2003')
