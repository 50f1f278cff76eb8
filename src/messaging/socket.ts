import type { SocketPacket } from '@/wire/packet'
import type { PacketKind } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { heardPacketTime } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { raise } from '@/frame/news'
import { useUser } from '@/store/user'
import { ACTION, kindOf } from '@/wire/packets'
import { catchUpAnew } from './backlog/catchUp'
import { takeIn } from './intake'
import { acknowledge, isSettled } from './line/acknowledge'
import { closeConnection, openConnection } from './line/connection'
import { accountDisabled, signedInElsewhere } from './line/forcedSignOut'
import { isPacket, readPacket } from './line/readPacket'
import { notify, relays } from './relays'
import './news'

type Handler = (packet: SocketPacket) => unknown

function typing({ sender }: SocketPacket): void {
  const { id, action } = useUser().routePath
  if (id === String(sender) && action === ACTION.message)
    raise('entering', Number(sender))
}

/** What is of use at once or not at all */
const AT_ONCE: Record<Exclude<PacketKind['to'], 'chats' | 'events'>, Handler> = {
  typing,
  account: packet => packet.action === ACTION.accountDisabled ? accountDisabled() : signedInElsewhere(packet),
  meetings: packet => relays.checkLiveKit(packet),
  live: packet => relays.liveMsg(packet),
  trains: packet => relays.trainDetailMsg(packet),
  calls: (packet) => {
    notify(packet)
    relays.checkCall(packet)
  },
  payments: packet => relays.get_payment(packet),
}
/** An invitation is confirmed when it was answered, refused or written down: an app that starts anew while it rings hears it again. */
const isInvitation = (kind?: PacketKind) => kind?.later === 'missedCall' || kind?.later === 'missedGroupCall'
/** A call of one person that is over before this device hears of it is a line of the chat. */
const isMissedCall = ({ state }: SocketPacket, kind?: PacketKind) => kind?.later === 'missedCall' && sameId(state, 0)

async function receive(heard: SocketPacket): Promise<void> {
  if (heard.key === 'client_bind' || !isPacket(heard))
    return
  const packet = readPacket(heard)
  const kind = kindOf(packet)
  heardPacketTime(Number(packet.timestamp), kind?.confirmedBy === 'nobody')
  if (isSettled(packet))
    return
  if (kind?.to === 'chats' || kind?.to === 'events' || isMissedCall(packet, kind))
    return takeIn(packet)
  if ((isInvitation(kind) || await acknowledge(packet)) && kind)
    await AT_ONCE[kind.to](packet)
}

/** Connects the signed-in user. Resolves when the connection stands, or at once when nobody is signed in. */
export async function connectSocket(): Promise<void> {
  const { token } = useUser()
  closeConnection()
  if (!token)
    return

  /** What is new comes over the channel from now on, what was missed with the backlog. */
  function bound() {
    catchUpAnew()
    raise('channelStands')
  }

  const client = openConnection({ url: siteinfo.im_host, token, bound, refused: () => raise('tokenRefused', token) })
  client.on('*', packet => receive(packet).catch(error => console.error('packet', packet.action, packet.id, error)))
  await client.getState()
}
