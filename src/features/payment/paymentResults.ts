import type { PaymentMethod } from '@/wire/bank'
import type { SocketPacket } from '@/wire/packet'
import { readFields } from '@/common/schema'
import { emitAppEvent, onAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** Results of payments by payment app or card, as reported by the server */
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

/** Handles the payment packets of the message channel. */
export function get_payment(packet: SocketPacket): void {
  const name = Object.hasOwn(EVENTS, packet.action) ? EVENTS[packet.action as keyof typeof EVENTS] : undefined
  if (name)
    emitAppEvent(name, packet)
}

/** Whether a result belongs to this order. Some servers don't name the order; such a result counts for the current one. */
function concernsOrder({ content }: SocketPacket, orderNumber: string | undefined): boolean {
  const named = readFields(content, { mvrxOrderNo: 'text' })?.mvrxOrderNo
  return !named || !orderNumber || named === orderNumber
}

/** Listens to the results of an order until the returned function is called. */
export function onPaymentResult(channel: PaymentMethod, orderNumber: string | undefined, listener: (isPaid: boolean) => void): () => void {
  if (channel !== 'wxpay' && channel !== 'fastpay')
    return () => {}
  const ends = [true, false].map(isPaid =>
    onAppEvent(`${channel}_${isPaid ? 'success' : 'fail'}`, packet => concernsOrder(packet, orderNumber) && listener(isPaid)))
  return () => ends.forEach(end => end())
}
