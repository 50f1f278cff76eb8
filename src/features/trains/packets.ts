import type { SocketPacket } from '@/wire/packet'
import { emitAppEvent } from '@/frame/appEvents'
import { ACTION } from '@/wire/packets'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** A train ticket order has changed; contains its number if the server has sent it */
    getTrainDetail: string
  }
}

/** Handles packets about changed train ticket orders. */
export function trainDetailMsg({ action, content }: SocketPacket): void {
  if (String(action) === String(ACTION.trainOrder))
    emitAppEvent('getTrainDetail', String(content ?? ''))
}
