import type { SocketPacket } from '@/wire/packet'
import { packetIs } from '@/wire/packets'

export type Relay = (packet: SocketPacket) => unknown

function unheard(name: string): Relay {
  return ({ action, id }) => console.debug('nobody handles', name, action, id)
}

/** Who takes the packets that belong to a feature. */
export const relays = {
  /** The notice on the phone's screen for a message or a call, until it is taken back */
  pushMessage: (() => {}) as Relay,
  /** 600 to 699, meetings */
  checkLiveKit: unheard('meetings'),
  /** 700 to 799, live rooms */
  liveMsg: unheard('live rooms'),
  /** 800 to 899, train orders */
  trainDetailMsg: unheard('train orders'),
  /** 900 to 997, calls */
  checkCall: unheard('calls'),
  /** 1100 to 1199, payments */
  get_payment: unheard('payments'),
}

/** Hands packets to a feature that is loaded with the first of them. They keep their order. */
export function relayTo(name: keyof typeof relays, load: () => Promise<Relay>): void {
  relays[name] = async packet => (await load())(packet)
}

export const hasNotice = packetIs('message', 'groupMessage', 'robotMessage', 'officialMessage')

/** A notice that fails costs nobody a message. */
export async function notify(packet: SocketPacket): Promise<void> {
  try {
    await relays.pushMessage(packet)
  }
  catch (error) {
    console.error('notice', error)
  }
}
