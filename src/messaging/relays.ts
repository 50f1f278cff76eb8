import type { SocketPacket } from '@/data/types'

type Relay = (packet: SocketPacket) => unknown

function unheard(name: string): Relay {
  return ({ action, id }) => console.debug('nobody handles', name, action, id)
}

/**
 * Who takes the packets of the other features. A feature puts its own function here when the app starts:
 * `relays.liveMsg = liveMsg`.
 */
export const relays = {
  /** The notice on the phone's screen for a message or a call */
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
