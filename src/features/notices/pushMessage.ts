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
import { packetDefinitionOf } from '@/wire/packets'
import { createPacketNotification } from './createPacketNotification'

declare module '@/store/cache' {
  interface StoredValues {
    /** Whether the app has ever asked the user to allow notifications */
    noticesAsked: boolean
  }
}

/** Whether a notification couldn't be shown because the user hasn't allowed them */
let hasMissedNotification = false

/**
 * Whether the phone's call plug-in announces this call, so that it needs no notification. On iPhones the plug-in
 * doesn't announce one-to-one calls.
 */
function isShownByPlugin(packet: SocketPacket): boolean {
  const { to, later } = packetDefinitionOf(packet) ?? {}
  return !!callPlugin && to === 'calls' && (later === 'missedGroupCall' || platform !== 'ios')
}

interface ShownNotification {
  packet: SocketPacket
  notice: SystemNotification
}

/**
 * The notifications of each chat since the app went to the background. The phone displays only the latest of a chat;
 * the earlier ones are needed when the latest is recalled.
 */
const shownByChat = new Map<string, ShownNotification[]>()
const MAX_REMEMBERED = 20

async function notify(packet: SocketPacket): Promise<void> {
  if (isAppInFront.value || isShownByPlugin(packet))
    return
  const notice = await createPacketNotification(packet, await findDisturbs())
  if (!notice || isAppInFront.value)
    return
  if (await getPermissionState('notices') !== 'granted') {
    hasMissedNotification = true
    return
  }
  const chat = `${notice.payload.type} ${notice.payload.id}`
  // Packets from a lost connection may arrive after newer ones: the newer message stays visible.
  if (shownByChat.get(chat)?.some(other => Number(other.packet.timestamp) > Number(packet.timestamp)))
    return
  shownByChat.set(chat, [...shownByChat.get(chat) ?? [], { packet, notice }].slice(-MAX_REMEMBERED))
  await showNotification(notice)
}

/**
 * Takes recalled messages out of the notifications. Shows the chat's previous message again, or closes the notification
 * if there is none.
 */
async function removeRecalled(recalls: Recall[]): Promise<void> {
  for (const [chat, notices] of shownByChat) {
    const remaining = notices.filter(({ packet }) => !matchesRecall(packet, recalls))
    const [shown, last] = [notices.at(-1), remaining.at(-1)]
    shownByChat.set(chat, remaining)
    if (last && last !== shown)
      await showNotification(last.notice)
    else if (!last && shown)
      await closeNotification(shown.notice.payload)
  }
}

const enqueue = createQueue()

/**
 * Shows a notification about a packet while the app is in the background. If the packet recalls a message, removes the
 * notification about that message.
 */
export function pushMessage(packet: SocketPacket): Promise<void> {
  return enqueue(() => isRecall(packet) ? removeRecalled(findRecalls([packet])) : notify(packet))
}

/** Asks the user whether to allow notifications: once, when the user returns after notifications couldn't be shown. */
async function offerNotifications(): Promise<void> {
  if (!hasMissedNotification || getItem('noticesAsked') || !useUser().token || await getPermissionState('notices') !== 'ask')
    return
  hasMissedNotification = false
  setItem('noticesAsked', true)
  if (await confirm('您离开时收到了新消息。要在应用处于后台时通知您吗？', { title: '消息通知', confirmText: '通知我', cancelText: '暂不' }))
    await requestPermission('notices')
}

onAppEvent('appShow', () => {
  shownByChat.clear()
  clearNotifications().catch(error => console.debug('notices', error))
  offerNotifications().catch(error => console.debug('notices', error))
})
