/*
 * Manages the user's bank cards and takes payments with them. Adding a card and paying both need
 * two requests: the first checks the input and has a code sent, the second redeems the code and
 * acts. The subject given with the code links the two, so the second request has to arrive at the
 * same text as the first. Whether a payment succeeds is decided after the second request, by a
 * delayed job.
 */
import type { Routes } from '../kernel'
import type { BankCard, CardIssuer } from '@/wire/bank'
import { isPriceUnchanged } from '../bank/amounts'
import { addBankCard, bankOfCardNumber, cardsOf, deleteCard, ensureCardCanBeAdded, getOwnCard, isCardAlwaysDeclined, makeCardDefault, toBankCard } from '../bank/cards'
import { acceptOrRefundPayment, assignCardToCharge, endPaymentAttempt, findChargeAwaitingCode, findLatestOpenCardCharge, getOwnPayment } from '../bank/payments'
import { createPriceChangedRefusal } from '../bank/priceChanged'
import { defineDelayedJob, now } from '../clock'
import { Refusal } from '../refusal'
import { redeemCaptchaProof } from '../signIn/captcha'
import { redeemCode, sendCode } from '../signIn/codes'

/** The delay until a card payment succeeds or fails, because a real bank needs time, too */
const CHARGE_DELAY_MS = 400
/**
 * Eleven digits that start with 1, without spaces or a country code.
 */
const CHINESE_MOBILE = /^1\d{10}$/

/** Returns what a payment code confirms: it is valid only for this order, card and amount. */
const codeSubject = (number: string, card: number, sum: string) => `${number} ${card} ${sum}`

const cardCharge = defineDelayedJob('cardIsCharged', ({ secret, card, uid }: { secret: string, card: number, uid: number }) => {
  // The job looks the card up again because it may have been deleted during the delay. A card that
  // is gone fails the attempt, just like one that is always declined.
  const chargedCard = cardsOf(uid).find(({ id }) => id === card)
  if (chargedCard && !isCardAlwaysDeclined(chargedCard))
    acceptOrRefundPayment(secret)
  else
    endPaymentAttempt(secret, 'failed')
})

/** Adds, lists and removes the user's bank cards. */
export function bankCardRoutes(route: Routes) {
  route.get('/ankCard/getAllBankCards', ({ actor }): BankCard[] => cardsOf(actor.id).map(toBankCard))
  route.get('/ankCard/findCardByName', ({ fields }): CardIssuer => {
    const issuer = bankOfCardNumber(fields.text('cardNumber'))
    if (!issuer)
      throw new Refusal('无效银行卡号')
    return { issuer }
  })
  route.get('/ankCard/removeBankCard', ({ actor, fields }): void => deleteCard(actor.id, fields.number('id')))
  route.get('/ankCard/setDefaultCard', ({ actor, fields }): void => makeCardDefault(actor.id, fields.number('id')))

  route.post('/fastPay/messageType/A1001', (request) => {
    const { actor, fields } = request
    const [number, telephone] = [fields.text('cardNumber'), fields.text('phone')]
    // Both requests make this check, since the user's cards can change between sending the code
    // and redeeming it.
    ensureCardCanBeAdded(actor.id, number)
    fields.requiredLine('cardHolderName', '请填写姓名')
    fields.requiredLine('identityCard', '请填写身份证')
    if (!CHINESE_MOBILE.test(telephone))
      throw new Refusal('手机号不正确')
    // Comes after the checks of the input, so a mistyped telephone number is refused before the
    // proof is redeemed.
    redeemCaptchaProof(fields.text('captchaVerifyParam', ''))
    // The subject joins user and card number, and A1002 has to build it in the same form.
    sendCode('bankCard', telephone, request, `${actor.id} ${number}`)
  })
  route.once.get('/fastPay/messageType/A1002', ({ actor, fields }) => {
    const number = fields.text('cardNumber')
    ensureCardCanBeAdded(actor.id, number)
    // The telephone number comes from the redeemed code and not from this request, so the card is
    // stored with the number that the code was sent to.
    const { telephone } = redeemCode('bankCard', `${actor.id} ${number}`, fields.text('validCode'))
    addBankCard(actor.id, number, telephone)
  })
}

/** Takes payments by bank card, which the user confirms with a code. */
export function cardPaymentRoutes(route: Routes) {
  /** Sends the code that confirms a payment by card to the card's telephone number. */
  route.post('/fastPay/messageType/A2003', (request) => {
    const { actor, fields } = request
    const payment = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    const card = getOwnCard(actor.id, fields.number('cardId'))
    const openCharge = findLatestOpenCardCharge(payment)
    if (!openCharge || payment.state === 'paid' || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    // If `amount` is missing, the payment's own sum is compared with itself and passes. An amount
    // that is sent has to agree with the current sum, which may have changed since the user saw
    // it.
    if (!isPriceUnchanged(payment.sum, fields.text('amount', payment.sum)))
      throw createPriceChangedRefusal()
    redeemCaptchaProof(fields.text('captchaVerifyParam', ''))
    // A2004 receives no card id, so the chosen card is noted on the charge, from where that
    // request reads it.
    assignCardToCharge(openCharge, card.id)
    sendCode('quickPay', card.telephone, request, codeSubject(payment.number, card.id, payment.sum))
  })
  route.once.get('/fastPay/messageType/A2004', ({ actor, fields }) => {
    const payment = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    const openCharge = findChargeAwaitingCode(payment)
    // A charge without a card has not been through A2003, so there is no code that could confirm
    // it.
    if (!openCharge?.card || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    // The subject is built from the current sum. If the sum went from 20.00 to 18.00 after the
    // code was sent, the texts differ, and the old code doesn't confirm the new sum.
    redeemCode('quickPay', codeSubject(payment.number, openCharge.card, payment.sum), fields.text('validCode'))
    // The request ends before the charge is decided. The job gets plain values instead of records,
    // and `secret` tells it which payment attempt to settle.
    cardCharge.scheduleAt(now() + CHARGE_DELAY_MS, { secret: openCharge.secret, card: openCharge.card, uid: actor.id })
  })
}
