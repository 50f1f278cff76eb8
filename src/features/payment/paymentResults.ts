import type { PaymentMethod } from '@/wire/bank'
import type { SocketPacket } from '@/wire/packet'
import { pickFieldsFromJson } from '@/common/schema'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The server has reported the result of a payment, made in a payment app (`wxpay`) or by card (`fastpay`). */
    wxpay_success: SocketPacket
    wxpay_fail: SocketPacket
    fastpay_success: SocketPacket
    fastpay_fail: SocketPacket
  }
}

const EVENTS = {
  [ACTION.wechatPaid]: 'wxpay_success',
  [ACTION.wechatFailed]: 'wxpay_fail',
  [ACTION.cardPaid]: 'fastpay_success',
  [ACTION.cardFailed]: 'fastpay_fail',
} as const

/** Handles the payment packets of the message channel: passes each result on as an app event. */
export function get_payment(packet: SocketPacket): void {
  const name = Object.hasOwn(EVENTS, packet.action) ? EVENTS[packet.action as keyof typeof EVENTS] : undefined
  if (name)
    emitAppEvent(name, packet)
}

/**
 * Whether a reported payment result is about this order. Some servers don't name the order; then the result counts for
 * the order being paid.
 */
function concernsOrder({ content }: SocketPacket, orderNumber: string | undefined): boolean {
  const namedOrder = pickFieldsFromJson(content, { mvrxOrderNo: 'text' })?.mvrxOrderNo
  return !namedOrder || !orderNumber || namedOrder === orderNumber
}

/**
 * Calls the listener with each result that the server reports for an order, until the returned function is called. Only
 * payments by `wxpay` and `fastpay` are reported.
 */
export function onPaymentResult(channel: PaymentMethod, orderNumber: string | undefined, listener: (isPaid: boolean) => void): () => void {
  if (channel !== 'wxpay' && channel !== 'fastpay')
    return () => {}
  const ends = [true, false].map(isPaid =>
    onAppEvent(`${channel}_${isPaid ? 'success' : 'fail'}`, packet => concernsOrder(packet, orderNumber) && listener(isPaid)))
  return () => ends.forEach(end => end())
}
