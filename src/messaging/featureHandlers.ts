import type { SocketPacket } from '@/wire/packet'
import { createPacketMatcher } from '@/wire/packets'

export type PacketHandler = (packet: SocketPacket) => unknown

function logUnhandled(name: string): PacketHandler {
  return ({ action, id }) => console.debug('nobody handles', name, action, id)
}

/** Handlers of packets that belong to features, registered by the features themselves */
export const featureHandlers = {
  /** Shows the system notification for a message or call; removes it for a recall. */
  pushMessage: (() => {}) as PacketHandler,
  /** Handles packets with actions 600 to 699: meetings */
  checkLiveKit: logUnhandled('meetings'),
  /** Handles packets with actions 700 to 799: live rooms */
  liveMsg: logUnhandled('live rooms'),
  /** Handles packets with actions 800 to 899: train orders */
  trainDetailMsg: logUnhandled('train orders'),
  /** Handles packets with actions 900 to 997: calls */
  checkCall: logUnhandled('calls'),
  /** Handles packets with actions 1100 to 1199: payments */
  get_payment: logUnhandled('payments'),
}

/** Registers a handler whose code is loaded when its first packet arrives. Packets keep their order. */
export function registerLazyHandler(name: keyof typeof featureHandlers, load: () => Promise<PacketHandler>): void {
  featureHandlers[name] = async packet => (await load())(packet)
}

export const needsNotification = createPacketMatcher('message', 'groupMessage', 'robotMessage', 'officialMessage')

/** Shows the notification for a packet; a recall removes it. Failures are only logged, so that messages get stored. */
export async function showOrRemoveNotification(packet: SocketPacket): Promise<void> {
  try {
    await featureHandlers.pushMessage(packet)
  }
  catch (error) {
    console.error('notice', error)
  }
}
