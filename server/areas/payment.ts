import type { Routes } from '../kernel'
import type { PayChannelConfig, PaymentState, PointsWithFee } from '@/wire/bank'
import { channelsFor } from '../bank/channels'
import { ownPayment } from '../bank/payments'
import { withFee } from '../bank/points'
import { givenSum } from '../bank/sums'

export function payment(route: Routes) {
  route.get('/payConfig/list', ({ actor }): PayChannelConfig[] => channelsFor(actor.id))
  route.post('/aliPay/buildAuthUrl', (): void => {})
  route.get('/aliPay/orderState', ({ actor, fields }): PaymentState => {
    const { number, state } = ownPayment(actor.id, fields.text('mvrxOrderNo'))
    return { mvrxOrderNo: number, state }
  })
  route.get('/kvt/getGfServiceRate', ({ fields }): PointsWithFee => withFee(givenSum(fields.text('gfPrice'))))
}
