import type { PayChannel } from '@/wire/bank'
import type { SocketPacket } from '@/wire/packet'
import { readFields } from '@/common/read'
import { onNews, raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'

declare module '@/frame/news' {
  interface News {
    /** The server tells what came of a payment by a cashier or by card. */
    wxpay_success: SocketPacket
    wxpay_fail: SocketPacket
    fastpay_success: SocketPacket
    fastpay_fail: SocketPacket
  }
}

const NEWS = {
  [ACTION.wechatPaid]: 'wxpay_success',
  [ACTION.wechatFailed]: 'wxpay_fail',
  [ACTION.cardPaid]: 'fastpay_success',
  [ACTION.cardFailed]: 'fastpay_fail',
} as const

/** Takes the packets of payments. */
export function get_payment(packet: SocketPacket): void {
  const name = Object.hasOwn(NEWS, packet.action) ? NEWS[packet.action as keyof typeof NEWS] : undefined
  if (name)
    raise(name, packet)
}

/** Whether a result is about this order. One that names no order, as some servers send it, is about the one under way. */
function isAbout({ content }: SocketPacket, number: string | undefined): boolean {
  const named = readFields(content, { mvrxOrderNo: 'text' })?.mvrxOrderNo
  return !named || !number || named === number
}

/** Hears of an order until the returned function is called. */
export function hearResult(channel: PayChannel, number: string | undefined, heard: (isPaid: boolean) => void): () => void {
  if (channel !== 'wxpay' && channel !== 'fastpay')
    return () => {}
  const ends = [true, false].map(isPaid =>
    onNews(`${channel}_${isPaid ? 'success' : 'fail'}`, packet => isAbout(packet, number) && heard(isPaid)))
  return () => ends.forEach(end => end())
}
