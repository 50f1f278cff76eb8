import type { SocketPacket } from '@/wire/packet'
import type { PacketKind } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { updateServerTimeFromPacket } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { useUser } from '@/store/user'
import { ACTION, packetKindOf } from '@/wire/packets'
import { catchUpAfterConnecting } from './backlog/catchUp'
import { confirmNewPacket, isConfirmed } from './connection/acknowledge'
import { closeConnection, openConnection } from './connection/connection'
import { signOutAfterOtherSignIn, signOutDisabledAccount } from './connection/forcedSignOut'
import { hasValidPacketId, normalisePacket } from './connection/readPacket'
import { featureHandlers, notifyUser } from './featureHandlers'
import { enqueuePacket } from './receiveQueue'
import './appEvents'

type Handler = (packet: SocketPacket) => unknown

function handleTyping({ sender }: SocketPacket): void {
  const { id, action } = useUser().routePath
  if (id === String(sender) && action === ACTION.message)
    emitAppEvent('entering', Number(sender))
}

/** Handlers for packets that aren't stored but handled immediately */
const IMMEDIATE_HANDLERS: Record<Exclude<PacketKind['to'], 'chats' | 'events'>, Handler> = {
  typing: handleTyping,
  account: packet => packet.action === ACTION.accountDisabled ? signOutDisabledAccount() : signOutAfterOtherSignIn(packet),
  meetings: packet => featureHandlers.checkLiveKit(packet),
  live: packet => featureHandlers.liveMsg(packet),
  trains: packet => featureHandlers.trainDetailMsg(packet),
  calls: (packet) => {
    notifyUser(packet)
    featureHandlers.checkCall(packet)
  },
  payments: packet => featureHandlers.get_payment(packet),
}
/** Invitations are confirmed only once answered, so that a restarted app rings again. */
const isCallInvitation = (kind?: PacketKind) => kind?.later === 'missedCall' || kind?.later === 'missedGroupCall'
/** A one-to-one call that has already ended is stored in the chat as a missed call. */
const isMissedCall = ({ state }: SocketPacket, kind?: PacketKind) => kind?.later === 'missedCall' && sameId(state, 0)

async function receive(received: SocketPacket): Promise<void> {
  if (received.key === 'client_bind' || !hasValidPacketId(received))
    return
  const packet = normalisePacket(received)
  const kind = packetKindOf(packet)
  updateServerTimeFromPacket(Number(packet.timestamp), kind?.confirmedBy === 'nobody')
  if (isConfirmed(packet))
    return
  if (kind?.to === 'chats' || kind?.to === 'events' || isMissedCall(packet, kind))
    return enqueuePacket(packet)
  if ((isCallInvitation(kind) || await confirmNewPacket(packet)) && kind)
    await IMMEDIATE_HANDLERS[kind.to](packet)
}

/** Connects the signed-in user. Resolves when connected, or at once when nobody is signed in. */
export async function connectSocket(): Promise<void> {
  const { token } = useUser()
  closeConnection()
  if (!token)
    return

  /** New packets arrive over the connection from now on; missed ones are in the backlog. */
  function bound() {
    catchUpAfterConnecting()
    emitAppEvent('channelConnected')
  }

  const client = openConnection({ url: siteinfo.im_host, token, onBound: bound, onRefused: () => emitAppEvent('tokenRefused', token) })
  client.on('*', packet => receive(packet).catch(error => console.error('packet', packet.action, packet.id, error)))
  await client.getState()
}
