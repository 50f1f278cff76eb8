import type { AjaxOptions } from './client'
import type { CodeRequest } from '@/wire/login'
import { list } from '@/common/schema'
import { bankCard, cardIssuer } from '@/wire/bank'
import { ajax } from './client'

const requestCard = (url: string, params: Record<string, unknown>, more: Pick<AjaxOptions, 'isDone' | 'makes'> = {}) =>
  ajax({ url, params, isJson: true, needToken: true, mayBeEmpty: true, ...more })
const sendCode = (purpose: string) => (request: CodeRequest) => ajax({ url: `/fastPay/messageType/${purpose}`, method: 'POST', data: request, isJson: true, needToken: true })

export const getAllBankCards = () => ajax({ url: '/ankCard/getAllBankCards', needToken: true, reads: list(bankCard), mayBeEmpty: true })
/** Finds the bank that issued a card. */
export const findCardByName = (cardNumber: string) => ajax({ url: '/ankCard/findCardByName', params: { cardNumber }, needToken: true, reads: cardIssuer })
export const removeBankCard = (id: number) => requestCard('/ankCard/removeBankCard', { id }, { isDone: async () => !(await getAllBankCards()).data?.some(card => card.id === id) })
export const setDefaultCard = (id: number) => requestCard('/ankCard/setDefaultCard', { id })

/** Requests the verification code for adding a bank card. */
export const messageTypeA1001 = sendCode('A1001')

const LAST_DIGITS = 4
const isCardAdded = async (cardNumber: string) =>
  !!(await getAllBankCards()).data?.some(({ maskedCardNumber }) => maskedCardNumber.endsWith(cardNumber.slice(-LAST_DIGITS)))
export const messageTypeA1002 = (validCode: string, cardNumber: string) => requestCard('/fastPay/messageType/A1002', { validCode, cardNumber }, { makes: `card ${cardNumber.slice(-LAST_DIGITS)}`, isDone: () => isCardAdded(cardNumber) })
/** Requests the verification code for paying by bank card. */
export const messageTypeA2003 = sendCode('A2003')
/** Pays an order by bank card, with the verification code. The result arrives as a packet. */
export const messageTypeA2004 = (validCode: string, mvrxOrderNo: string) => requestCard('/fastPay/messageType/A2004', { validCode, mvrxOrderNo }, { makes: `card pays ${mvrxOrderNo}` })
