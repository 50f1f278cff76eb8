import type { SocketPacket } from '@/wire/packet'
import { raise } from '@/frame/news'
import { ACTION } from '@/wire/packets'

declare module '@/frame/news' {
  interface News {
    /** An order for train tickets has changed; which one, as far as the server tells */
    getTrainDetail: string
  }
}

/** Something about an order for train tickets has changed. */
export function trainDetailMsg({ action, content }: SocketPacket): void {
  if (String(action) === String(ACTION.trainOrder))
    raise('getTrainDetail', String(content ?? ''))
}
