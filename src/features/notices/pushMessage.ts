import type { Recall } from '@/data/messages/receive'
import type { Notice } from '@/platform/notices'
import type { SocketPacket } from '@/wire/packet'
import { turns } from '@/common/flow/turns'
import { findDisturbs } from '@/data/chats/muting'
import { onNews } from '@/frame/news'
import { confirm } from '@/frame/overlays'
import { inFront } from '@/frame/stack/stack'
import { isRecall, isTakenBack, recallsIn } from '@/messaging/handling/recalls'
import { callPlugin } from '@/platform/callPlugin'
import { clearNotices, closeNotice, showNotice } from '@/platform/notices'
import { grantOf, request } from '@/platform/permissions'
import { shell } from '@/platform/shell'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { kindOf } from '@/wire/packets'
import { noticeOf } from './notice'

declare module '@/store/cache' {
  interface Stored {
    /** The user of this device has been asked whether notices may be shown. */
    noticesAsked: boolean
  }
}

/** Something came while nobody looked, and nothing could tell of it. */
let missed = false

/** The phone's own screen for calls rings by itself; on an iPhone it says nothing of a call between two. */
function ringsByItself(packet: SocketPacket): boolean {
  const { to, later } = kindOf(packet) ?? {}
  return !!callPlugin && to === 'calls' && (later === 'missedGroupCall' || shell !== 'ios')
}

interface Told {
  packet: SocketPacket
  notice: Notice
}

/** What was told of each chat since the user left. The phone shows the last of it. */
const told = new Map<string, Told[]>()
const REMEMBERED = 20

async function tell(packet: SocketPacket): Promise<void> {
  if (inFront.value || ringsByItself(packet))
    return
  const notice = await noticeOf(packet, await findDisturbs())
  if (!notice || inFront.value)
    return
  if (await grantOf('notices') !== 'granted') {
    missed = true
    return
  }
  const chat = `${notice.payload.type} ${notice.payload.id}`
  // What was missed comes after what is new.
  if (told.get(chat)?.some(other => Number(other.packet.timestamp) > Number(packet.timestamp)))
    return
  told.set(chat, [...told.get(chat) ?? [], { packet, notice }].slice(-REMEMBERED))
  await showNotice(notice)
}

/** What was taken back is read on no locked screen either; the message before it is news as it was. */
async function forget(recalls: Recall[]): Promise<void> {
  for (const [chat, notices] of told) {
    const left = notices.filter(({ packet }) => !isTakenBack(packet, recalls))
    const [shown, last] = [notices.at(-1), left.at(-1)]
    told.set(chat, left)
    if (last && last !== shown)
      await showNotice(last.notice)
    else if (!last && shown)
      await closeNotice(shown.notice.payload)
  }
}

const inTurn = turns()

/** Tells of a packet on the phone's screen while the app is in the back. */
export function pushMessage(packet: SocketPacket): Promise<void> {
  return inTurn(() => isRecall(packet) ? forget(recallsIn([packet])) : tell(packet))
}

/** Whoever comes back and finds news knows what notices are good for: then, and once, the app asks for them. */
async function offerNotices(): Promise<void> {
  if (!missed || getItem('noticesAsked') || !useUser().token || await grantOf('notices') !== 'ask')
    return
  missed = false
  setItem('noticesAsked', true)
  if (await confirm('您离开时收到了新消息。要在应用处于后台时通知您吗？', { title: '消息通知', confirmText: '通知我', cancelText: '暂不' }))
    await request('notices')
}

onNews('appShow', () => {
  told.clear()
  clearNotices().catch(error => console.debug('notices', error))
  offerNotices().catch(error => console.debug('notices', error))
})
