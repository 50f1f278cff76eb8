import type { SocketPacket } from '@/wire/packet'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A train ticket order has changed. Contains the order's number, or an empty text if the server hasn't sent it. */
    getTrainDetail: string
  }
}

/** Handles packets about changed train ticket orders: pages that display them reload. */
export function trainDetailMsg({ action, content }: SocketPacket): void {
  if (String(action) === String(ACTION.trainOrder))
    emitAppEvent('getTrainDetail', String(content ?? ''))
}
