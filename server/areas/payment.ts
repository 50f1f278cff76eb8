import type { Routes } from '../kernel'
import type { PayChannelConfig, PaymentState, PointsWithFee } from '@/wire/bank'
import { ensurePositiveAmount } from '../bank/amounts'
import { listEnabledPaymentMethods } from '../bank/paymentMethods'
import { getOwnPayment } from '../bank/payments'
import { calculatePriceWithFee } from '../bank/points'

export function paymentRoutes(route: Routes) {
  route.get('/payConfig/list', ({ actor }): PayChannelConfig[] => listEnabledPaymentMethods(actor.id))
  route.post('/aliPay/buildAuthUrl', (): void => {})
  route.get('/aliPay/orderState', ({ actor, fields }): PaymentState => {
    const { number, state } = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    return { mvrxOrderNo: number, state }
  })
  route.get('/kvt/getGfServiceRate', ({ fields }): PointsWithFee => calculatePriceWithFee(ensurePositiveAmount(fields.text('gfPrice'))))
}
