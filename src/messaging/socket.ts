import type { SocketPacket } from '@/wire/packet'
import type { PacketDefinition } from '@/wire/packets'
import { sameId } from '@/common/ids'
import { updateServerTimeFromPacket } from '@/common/time/serverTime'
import { siteinfo } from '@/config/siteinfo'
import { emitAppEvent } from '@/frame/appEvents'
import { useUser } from '@/store/user'
import { ACTION, packetDefinitionOf } from '@/wire/packets'
import { catchUpAfterConnecting } from './backlog/catchUp'
import { closeConnection, openConnection } from './connection/connection'
import { signOutAfterOtherSignIn, signOutDisabledAccount } from './connection/forcedSignOut'
import { hasValidOrNoId, normalisePacket } from './connection/normalisePacket'
import { confirmPacketBeforeHandling, isPacketConfirmed } from './connection/packetConfirmation'
import { featureHandlers, showOrRemoveNotification } from './featureHandlers'
import { enqueuePacket } from './receiveQueue'
import './appEvents'

type Handler = (packet: SocketPacket) => unknown

function handleTyping({ sender }: SocketPacket): void {
  const { id, action } = useUser().routePath
  if (id === String(sender) && action === ACTION.message)
    emitAppEvent('entering', Number(sender))
}

/** Handlers for packets that aren't stored but handled immediately */
const IMMEDIATE_HANDLERS: Record<Exclude<PacketDefinition['to'], 'chats' | 'events'>, Handler> = {
  typing: handleTyping,
  account: packet => packet.action === ACTION.accountDisabled ? signOutDisabledAccount() : signOutAfterOtherSignIn(packet),
  meetings: packet => featureHandlers.checkLiveKit(packet),
  live: packet => featureHandlers.liveMsg(packet),
  trains: packet => featureHandlers.trainDetailMsg(packet),
  calls: (packet) => {
    showOrRemoveNotification(packet)
    featureHandlers.checkCall(packet)
  },
  payments: packet => featureHandlers.get_payment(packet),
}
/**
 * Whether a packet is an invitation to a call. It is confirmed only when the call no longer rings: until then, a
 * restarted app must receive it again.
 */
const isCallInvitation = (kind?: PacketDefinition) => kind?.later === 'missedCall' || kind?.later === 'missedGroupCall'
/** Whether a packet is a one-to-one call that has already ended. It is stored in the chat as a missed call. */
const isMissedCall = ({ state }: SocketPacket, kind?: PacketDefinition) => kind?.later === 'missedCall' && sameId(state, 0)

async function receive(received: SocketPacket): Promise<void> {
  if (received.key === 'client_bind' || !hasValidOrNoId(received))
    return
  const packet = normalisePacket(received)
  const kind = packetDefinitionOf(packet)
  updateServerTimeFromPacket(Number(packet.timestamp), kind?.confirmedBy === 'nobody')
  if (isPacketConfirmed(packet))
    return
  if (kind?.to === 'chats' || kind?.to === 'events' || isMissedCall(packet, kind))
    return enqueuePacket(packet)
  if ((isCallInvitation(kind) || await confirmPacketBeforeHandling(packet)) && kind)
    await IMMEDIATE_HANDLERS[kind.to](packet)
}

/** Opens the message connection of the signed-in user. Resolves when connected, or at once when nobody is signed in. */
export async function connectSocket(): Promise<void> {
  const { token } = useUser()
  closeConnection()
  if (!token)
    return

  /** From now on, new packets arrive over the connection. Those missed before are fetched as the backlog. */
  function handleConnected() {
    catchUpAfterConnecting()
    emitAppEvent('channelConnected')
  }

  const client = openConnection({ url: siteinfo.im_host, token, onBound: handleConnected, onRefused: () => emitAppEvent('tokenRefused', token) })
  client.on('*', packet => receive(packet).catch(error => console.error('packet', packet.action, packet.id, error)))
  await client.getState()
}
