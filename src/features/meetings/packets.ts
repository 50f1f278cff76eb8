import type { SocketPacket } from '@/wire/packet'
import { emitAppEvent } from '@/frame/appEvents'
import { navigate, pages } from '@/frame/stack/stack'
import { callPlugin } from '@/platform/callPlugin'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { startWithCallSlot } from '../calls/nativeRtc'
import { JOINED_ELSEWHERE_TEXT } from './meetingRoom'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user has joined or declined the meeting with the number `tag` on another device. `text` says which. */
    meetingSettled: { tag: string, text: string }
  }
}

const ANSWERED_ELSEWHERE: Record<string, string> = { [ACTION.meetingJoinedElsewhere]: JOINED_ELSEWHERE_TEXT, [ACTION.meetingRefusedElsewhere]: '已经在其他设备拒绝' }
const RINGING_PAGE = 'pages/livekit/playing'

function showInvitation({ sender, action, content, timestamp }: SocketPacket): void {
  const tag = String(content ?? '')
  const isShown = pages.some(({ route, query }) => route.path === RINGING_PAGE && query.tag === tag)
  if (useUser().onLine || !tag || isShown)
    return
  if (!callPlugin) {
    navigate('navigateTo', `/${RINGING_PAGE}`, { params: { tag } })
    return
  }
  startWithCallSlot(() => callPlugin!.onReceiveMeetingRing({ sender, action, content, timestamp }))
    .catch(error => console.error('call plug-in', error))
}

/**
 * Handles the meeting packets of the message channel: invitations, and answers to them on the user's other devices.
 * Events inside a meeting arrive on the meeting's own connection.
 */
export function checkLiveKit(packet: SocketPacket): void {
  if (packet.action === ACTION.meetingRings)
    showInvitation(packet)
  else if (ANSWERED_ELSEWHERE[packet.action])
    emitAppEvent('meetingSettled', { tag: String(packet.content ?? ''), text: ANSWERED_ELSEWHERE[packet.action] })
}
