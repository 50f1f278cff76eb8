import type { Recall } from '@/data/messages/receive'
import type { SystemNotification } from '@/platform/notifications'
import type { SocketPacket } from '@/wire/packet'
import { createQueue } from '@/common/flow/createQueue'
import { findDisturbs } from '@/data/chats/muting'
import { onAppEvent } from '@/frame/appEvents'
import { confirm } from '@/frame/overlays'
import { isAppInFront } from '@/frame/stack/stack'
import { findRecalls, isRecall, matchesRecall } from '@/messaging/handling/recalls'
import { callPlugin } from '@/platform/callPlugin'
import { clearNotifications, closeNotification, showNotification } from '@/platform/notifications'
import { getPermissionState, requestPermission } from '@/platform/permissions'
import { platform } from '@/platform/platform'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { packetKindOf } from '@/wire/packets'
import { createNotification } from './createNotification'

declare module '@/store/cache' {
  interface StoredValues {
    /** Whether the user has been asked to allow notifications */
    noticesAsked: boolean
  }
}

/** Whether something arrived in the background but notifications weren't allowed */
let missed = false

/** Whether the phone's call plug-in shows this call itself. On iPhones it doesn't for one-to-one calls. */
function isShownByPlugin(packet: SocketPacket): boolean {
  const { to, later } = packetKindOf(packet) ?? {}
  return !!callPlugin && to === 'calls' && (later === 'missedGroupCall' || platform !== 'ios')
}

interface ShownNotification {
  packet: SocketPacket
  notice: SystemNotification
}

/** The notifications shown for each chat since the app went to the background; the phone displays only the latest. */
const shownByChat = new Map<string, ShownNotification[]>()
const MAX_REMEMBERED = 20

async function notify(packet: SocketPacket): Promise<void> {
  if (isAppInFront.value || isShownByPlugin(packet))
    return
  const notice = await createNotification(packet, await findDisturbs())
  if (!notice || isAppInFront.value)
    return
  if (await getPermissionState('notices') !== 'granted') {
    missed = true
    return
  }
  const chat = `${notice.payload.type} ${notice.payload.id}`
  // Ignores missed packets that arrive after newer ones.
  if (shownByChat.get(chat)?.some(other => Number(other.packet.timestamp) > Number(packet.timestamp)))
    return
  shownByChat.set(chat, [...shownByChat.get(chat) ?? [], { packet, notice }].slice(-MAX_REMEMBERED))
  await showNotification(notice)
}

/** Removes recalled messages from the notifications; the previous message appears again. */
async function removeRecalled(recalls: Recall[]): Promise<void> {
  for (const [chat, notices] of shownByChat) {
    const left = notices.filter(({ packet }) => !matchesRecall(packet, recalls))
    const [shown, last] = [notices.at(-1), left.at(-1)]
    shownByChat.set(chat, left)
    if (last && last !== shown)
      await showNotification(last.notice)
    else if (!last && shown)
      await closeNotification(shown.notice.payload)
  }
}

const inTurn = createQueue()

/** Shows a notification about a packet while the app is in the background. */
export function pushMessage(packet: SocketPacket): Promise<void> {
  return inTurn(() => isRecall(packet) ? removeRecalled(findRecalls([packet])) : notify(packet))
}

/** Asks once whether to allow notifications, when the user returns and has missed something. */
async function offerNotifications(): Promise<void> {
  if (!missed || getItem('noticesAsked') || !useUser().token || await getPermissionState('notices') !== 'ask')
    return
  missed = false
  setItem('noticesAsked', true)
  if (await confirm('您离开时收到了新消息。要在应用处于后台时通知您吗？', { title: '消息通知', confirmText: '通知我', cancelText: '暂不' }))
    await requestPermission('notices')
}

onAppEvent('appShow', () => {
  shownByChat.clear()
  clearNotifications().catch(error => console.debug('notices', error))
  offerNotifications().catch(error => console.debug('notices', error))
})
