import type { SocketPacket } from '@/wire/packet'
import { createPacketMatcher } from '@/wire/packets'

export type PacketHandler = (packet: SocketPacket) => unknown

function logUnhandled(name: string): PacketHandler {
  return ({ action, id }) => console.debug('nobody handles', name, action, id)
}

/** Handlers of packets that belong to features, registered by the features themselves */
export const featureHandlers = {
  /** Shows or removes the system notification for a message or call. */
  pushMessage: (() => {}) as PacketHandler,
  /** 600 to 699, meetings */
  checkLiveKit: logUnhandled('meetings'),
  /** 700 to 799, live rooms */
  liveMsg: logUnhandled('live rooms'),
  /** 800 to 899, train orders */
  trainDetailMsg: logUnhandled('train orders'),
  /** 900 to 997, calls */
  checkCall: logUnhandled('calls'),
  /** 1100 to 1199, payments */
  get_payment: logUnhandled('payments'),
}

/** Registers a handler that is loaded with its first packet. Packets keep their order. */
export function registerLazyHandler(name: keyof typeof featureHandlers, load: () => Promise<PacketHandler>): void {
  featureHandlers[name] = async packet => (await load())(packet)
}

export const hasNotification = createPacketMatcher('message', 'groupMessage', 'robotMessage', 'officialMessage')

/** Shows a system notification; a failure is only logged, so that the message still gets stored. */
export async function notifyUser(packet: SocketPacket): Promise<void> {
  try {
    await featureHandlers.pushMessage(packet)
  }
  catch (error) {
    console.error('notice', error)
  }
}
