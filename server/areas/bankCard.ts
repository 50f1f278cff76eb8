import type { Routes } from '../kernel'
import type { BankCard, CardIssuer } from '@/wire/bank'
import { bindCard, canPay, cardOf, cardsOf, checkNewCard, issuerOf, makeDefault, removeCard, shownCard } from '../bank/cards'
import { chargeWithCard, chooseCard, endCharge, openCharge, ownPayment, receiveMoney } from '../bank/payments'
import { priceChanged } from '../bank/refusals'
import { isSameSum } from '../bank/sums'
import { due, now } from '../clock'
import { Refusal } from '../refusal'
import { takeCaptcha } from '../signIn/captcha'
import { sendCode, takeCode } from '../signIn/codes'

/** A bank takes its time. */
const CHARGED_AFTER_MS = 400
const CHINESE_MOBILE = /^1\d{10}$/

/** What the code for an order was sent for: another card or sum needs another one. */
const confirmed = (number: string, card: number, sum: string) => `${number} ${card} ${sum}`

const charge = due('cardIsCharged', ({ secret, card, uid }: { secret: string, card: number, uid: number }) => {
  const own = cardsOf(uid).find(({ id }) => id === card)
  if (own && canPay(own))
    receiveMoney(secret)
  else
    endCharge(secret, 'failed')
})

export function bankCard(route: Routes) {
  route.get('/ankCard/getAllBankCards', ({ actor }): BankCard[] => cardsOf(actor.id).map(shownCard))
  route.get('/ankCard/findCardByName', ({ fields }): CardIssuer => {
    const issuer = issuerOf(fields.text('cardNumber'))
    if (!issuer)
      throw new Refusal('无效银行卡号')
    return { issuer }
  })
  route.get('/ankCard/removeBankCard', ({ actor, fields }): void => removeCard(actor.id, fields.number('id')))
  route.get('/ankCard/setDefaultCard', ({ actor, fields }): void => makeDefault(actor.id, fields.number('id')))

  route.post('/fastPay/messageType/A1001', (call) => {
    const { actor, fields } = call
    const [number, telephone] = [fields.text('cardNumber'), fields.text('phone')]
    checkNewCard(actor.id, number)
    fields.filled('cardHolderName', '请填写姓名')
    fields.filled('identityCard', '请填写身份证')
    if (!CHINESE_MOBILE.test(telephone))
      throw new Refusal('手机号不正确')
    takeCaptcha(fields.text('captchaVerifyParam', ''))
    sendCode('bankCard', telephone, call, `${actor.id} ${number}`)
  })
  route.once.get('/fastPay/messageType/A1002', ({ actor, fields }) => {
    const number = fields.text('cardNumber')
    checkNewCard(actor.id, number)
    const { telephone } = takeCode('bankCard', `${actor.id} ${number}`, fields.text('validCode'))
    bindCard(actor.id, number, telephone)
  })

  /** The code goes to the card's own telephone, and serves for this order, card and sum alone. */
  route.post('/fastPay/messageType/A2003', (call) => {
    const { actor, fields } = call
    const payment = ownPayment(actor.id, fields.text('mvrxOrderNo'))
    const card = cardOf(actor.id, fields.number('cardId'))
    const open = openCharge(payment)
    if (!open || payment.state === 'paid' || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    if (!isSameSum(payment.sum, fields.text('amount', payment.sum)))
      throw priceChanged()
    takeCaptcha(fields.text('captchaVerifyParam', ''))
    chooseCard(open, card.id)
    sendCode('quickPay', card.telephone, call, confirmed(payment.number, card.id, payment.sum))
  })
  route.once.get('/fastPay/messageType/A2004', ({ actor, fields }) => {
    const payment = ownPayment(actor.id, fields.text('mvrxOrderNo'))
    const open = chargeWithCard(payment)
    if (!open?.card || payment.state === 'expired')
      throw new Refusal('订单已关闭')
    takeCode('quickPay', confirmed(payment.number, open.card, payment.sum), fields.text('validCode'))
    charge.at(now() + CHARGED_AFTER_MS, { secret: open.secret, card: open.card, uid: actor.id })
  })
}
