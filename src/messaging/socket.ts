import type { SocketPacket } from '@/wire/packet'
import { sameId } from '@/common/ids'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { useUser } from '@/store/user'
import { acknowledge } from './acknowledge'
import { catchUp, hasCaughtUp } from './catchUp'
import { closeConnection, openConnection, say } from './connection'
import { accountDisabled, signedInElsewhere } from './forcedSignOut'
import { takeIn, takeUpLeft } from './intake'
import { inOrder } from './lane'
import { readPacket } from './readPacket'
import { notify, relays } from './relays'
import './news'

const LONGEST_SILENCE_MS = 20_000
const wait = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

type Handler = (packet: SocketPacket) => unknown

function typing({ sender }: SocketPacket): void {
  const { id, action } = useUser().routePath
  if (id === String(sender) && action === '0')
    raise('entering', Number(sender))
}

/** What is of use at once or not at all; everything else changes the local store. */
const AT_ONCE: [from: number, to: number, handler: Handler][] = [
  [108, 108, typing],
  [600, 699, packet => relays.checkLiveKit(packet)],
  [700, 799, packet => relays.liveMsg(packet)],
  [800, 899, packet => relays.trainDetailMsg(packet)],
  [900, 997, (packet) => {
    notify(packet)
    relays.checkCall(packet)
  }],
  [998, 998, accountDisabled],
  [999, 999, signedInElsewhere],
  [1100, 1199, packet => relays.get_payment(packet)],
]
/** Messages, notices, and the events of friends, groups, official accounts, the organisation and moments */
const isStored = (action: number) => [0, 2, 3, 4, 5, 6].includes(action) || (action >= 100 && action < 600 && action !== 108)
/** A call of one person that is over before this device hears of it is a line of the chat. */
const isMissedCall = ({ action, state }: SocketPacket) => (sameId(action, 900) || sameId(action, 901)) && sameId(state, 0)

async function receive(heard: SocketPacket): Promise<void> {
  if (heard.key === 'client_bind')
    return
  const packet = readPacket(heard)
  const action = Number(packet.action)
  if (isStored(action) || isMissedCall(packet))
    return takeIn(packet)
  const handler = AT_ONCE.find(([from, to]) => action >= from && action <= to)?.[2]
  if (await acknowledge(packet))
    await handler?.(packet)
}

/** Connects the signed-in user. Resolves when the connection stands, or at once when nobody is signed in. */
export async function connectSocket(): Promise<void> {
  const { token } = useUser()
  closeConnection()
  if (!token)
    return

  /**
   * Nothing comes before the app has asked for what it missed. The first time that is the backlog, in one piece;
   * whatever isn't confirmed even then comes over the channel, packet by packet.
   */
  async function bound() {
    takeUpLeft()
    if (!hasCaughtUp()) {
      await Promise.race([catchUp().catch(error => console.debug('catch up', error)), wait(LONGEST_SILENCE_MS)])
      // What has come and is still being stored needn't come again.
      await inOrder(async () => {})
    }
    say({ say: 'missed' })
  }

  const client = openConnection({ url: siteinfo.im_host, token, bound, refused: () => raise('tokenRefused', token) })
  client.on('*', packet => receive(packet).catch(error => console.error('packet', packet.action, packet.id, error)))
  await client.getState()
}
