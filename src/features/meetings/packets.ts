import type { SocketPacket } from '@/wire/packet'
import { raise } from '@/frame/news'
import { dropQuestions } from '@/frame/overlays'
import { navigate, pages } from '@/frame/stack/stack'
import { callPlugin } from '@/platform/callPlugin'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { take } from '../calls/nativeRtc'
import { JOINED_ELSEWHERE } from './room'

declare module '@/frame/news' {
  interface News {
    /** The user has joined or put off the meeting with this number on another device. */
    meetingSettled: { tag: string, text: string }
  }
}

const SETTLED: Record<string, string> = { [ACTION.meetingJoinedElsewhere]: JOINED_ELSEWHERE, [ACTION.meetingRefusedElsewhere]: '已经在其他设备拒绝' }
const RING_PAGE = 'pages/livekit/playing'

function ring({ sender, action, content, timestamp }: SocketPacket): void {
  const tag = String(content ?? '')
  const isShown = pages.some(({ route, query }) => route.path === RING_PAGE && query.tag === tag)
  if (useUser().onLine || !tag || isShown)
    return
  if (!callPlugin) {
    if (navigate('navigateTo', `/${RING_PAGE}`, { params: { tag } }))
      dropQuestions()
    return
  }
  take(Number(sender), () => callPlugin!.onReceiveMeetingRing({ sender, action, content, timestamp }))
    .catch(error => console.error('call plug-in', error))
}

/** Takes the packets of meetings. What happens inside of one comes by its room. */
export function checkLiveKit(packet: SocketPacket): void {
  if (packet.action === ACTION.meetingRings)
    ring(packet)
  else if (SETTLED[packet.action])
    raise('meetingSettled', { tag: String(packet.content ?? ''), text: SETTLED[packet.action] })
}
