import type { Routes } from '../kernel'
import type { BankCard, CardIssuer } from '@/wire/bank'
import { isSameAmount } from '../bank/amounts'
import { addCard, bankOfCard, cardsOf, ensureCardCanBeAdded, getOwnCard, hasCardFunds, removeCard, setDefaultCard, toBankCard } from '../bank/cards'
import { chargeAwaitingCode, closeFailedCharge, getOwnPayment, handleIncomingPayment, latestCardCharge, setChargeCard } from '../bank/payments'
import { createPriceChangedRefusal } from '../bank/priceChanged'
import { defineScheduledJob, now } from '../clock'
import { Refusal } from '../refusal'
import { consumeCaptcha } from '../signIn/captcha'
import { redeemCode, sendCode } from '../signIn/codes'

/** A card payment takes a moment, as at a real bank. */
const CHARGE_DELAY_MS = 400
const CHINESE_MOBILE = /^1\d{10}$/

/** What a payment code is valid for: one order, card and amount */
const codeSubject = (number: string, card: number, sum: string) => `${number} ${card} ${sum}`

const cardCharge = defineScheduledJob('cardIsCharged', ({ secret, card, uid }: { secret: string, card: number, uid: number }) => {
  const own = cardsOf(uid).find(({ id }) => id === card)
  if (own && hasCardFunds(own))
    handleIncomingPayment(secret)
  else
    closeFailedCharge(secret, 'failed')
})

export function bankCardRoutes(route: Routes) {
  route.get('/ankCard/getAllBankCards', ({ actor }): BankCard[] => cardsOf(actor.id).map(toBankCard))
  route.get('/ankCard/findCardByName', ({ fields }): CardIssuer => {
    const issuer = bankOfCard(fields.text('cardNumber'))
    if (!issuer)
      throw new Refusal('无效银行卡号')
    return { issuer }
  })
  route.get('/ankCard/removeBankCard', ({ actor, fields }): void => removeCard(actor.id, fields.number('id')))
  route.get('/ankCard/setDefaultCard', ({ actor, fields }): void => setDefaultCard(actor.id, fields.number('id')))

  route.post('/fastPay/messageType/A1001', (request) => {
    const { actor, fields } = request
    const [number, telephone] = [fields.text('cardNumber'), fields.text('phone')]
    ensureCardCanBeAdded(actor.id, number)
    fields.requiredLine('cardHolderName', '请填写姓名')
    fields.requiredLine('identityCard', '请填写身份证')
    if (!CHINESE_MOBILE.test(telephone))
      throw new Refusal('手机号不正确')
    consumeCaptcha(fields.text('captchaVerifyParam', ''))
    sendCode('bankCard', telephone, request, `${actor.id} ${number}`)
  })
  route.once.get('/fastPay/messageType/A1002', ({ actor, fields }) => {
    const number = fields.text('cardNumber')
    ensureCardCanBeAdded(actor.id, number)
    const { telephone } = redeemCode('bankCard', `${actor.id} ${number}`, fields.text('validCode'))
    addCard(actor.id, number, telephone)
  })

  /** Sends a payment code to the card's telephone number. It's valid only for this order, card and amount. */
  route.post('/fastPay/messageType/A2003', (request) => {
    const { actor, fields } = request
    const payment = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    const card = getOwnCard(actor.id, fields.number('cardId'))
    const open = latestCardCharge(payment)
    if (!open || payment.state === 'paid' || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    if (!isSameAmount(payment.sum, fields.text('amount', payment.sum)))
      throw createPriceChangedRefusal()
    consumeCaptcha(fields.text('captchaVerifyParam', ''))
    setChargeCard(open, card.id)
    sendCode('quickPay', card.telephone, request, codeSubject(payment.number, card.id, payment.sum))
  })
  route.once.get('/fastPay/messageType/A2004', ({ actor, fields }) => {
    const payment = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    const open = chargeAwaitingCode(payment)
    if (!open?.card || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    redeemCode('quickPay', codeSubject(payment.number, open.card, payment.sum), fields.text('validCode'))
    cardCharge.scheduleAt(now() + CHARGE_DELAY_MS, { secret: open.secret, card: open.card, uid: actor.id })
  })
}
