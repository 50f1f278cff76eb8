/*
 * Connects the payment screens to the bank modules: the enabled payment methods, opening a
 * payment, its state, and the price including the fee. The handlers keep no state and only
 * translate between request fields and those modules.
 */
import type { Routes } from '../kernel'
import type { PayChannelConfig, PaymentState, PointsWithFee } from '@/wire/bank'
import { ensurePositiveAmount } from '../bank/amounts'
import { openOrderPayment } from '../bank/orderTypes'
import { listEnabledPaymentMethods } from '../bank/paymentMethods'
import { getOwnPayment } from '../bank/payments'
import { calculatePriceWithFee } from '../bank/points'

export function paymentRoutes(route: Routes) {
  route.get('/payConfig/list', ({ actor }): PayChannelConfig[] => listEnabledPaymentMethods(actor.id))
  /** Opens the payment for an order of any kind, and returns the data that the chosen payment app needs. */
  route.post('/aliPay/createPayOrder', (request): unknown => openOrderPayment(request))
  route.post('/aliPay/buildAuthUrl', (): void => {})
  route.get('/aliPay/orderState', ({ actor, fields }): PaymentState => {
    // The lookup takes the actor's id as well as the order number, and the reply passes on nothing
    // of the payment but its number and state.
    const { number, state } = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    return { mvrxOrderNo: number, state }
  })
  // The amount is read as text and checked before the fee is calculated.
  route.get('/kvt/getGfServiceRate', ({ fields }): PointsWithFee => calculatePriceWithFee(ensurePositiveAmount(fields.text('gfPrice'))))
}
