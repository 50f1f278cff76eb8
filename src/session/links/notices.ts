import type { NotificationPayload } from '@/platform/notifications'
import { readFields } from '@/common/schema'
import { createChatKey, getOpenChat, isSameChat } from '@/data/chats/chatKind'
import { jump_url } from '@/frame/navigation'
import { clearNotifications, onNotificationTap } from '@/platform/notifications'
import { useUser } from '@/store/user'
import { ACTION, belongsToCall } from '@/wire/packets'
import { waitUntilReady } from '../sessionState'

const LIVE_ROOM_TYPE = '1200'
const OPEN_DELAY_MS = 1500

/** Reads a notification's payload, which some push services encode twice. */
export function readPayload(given: unknown): NotificationPayload | undefined {
  let payload = given
  if (typeof given === 'string' && !readFields(given, {})) {
    try {
      payload = JSON.parse(given.startsWith('"') ? given : `"${given}"`)
    }
    catch {
      return undefined
    }
  }
  const { type, id } = readFields(payload, { type: 'text', id: 'text' }) ?? {}
  return type && id ? { type, id } : undefined
}

/** Opens the live room or chat of a tapped notification, unless another user has signed in meanwhile. */
export async function push_two_jump({ type, id }: NotificationPayload): Promise<void> {
  clearNotifications().catch(error => console.debug('notices', error))
  const user = useUser()
  const { token } = user
  if (!token)
    return
  await Promise.all([waitUntilReady(), new Promise(resolve => setTimeout(resolve, OPEN_DELAY_MS))])
  if (user.token !== token)
    return
  if (String(type) === LIVE_ROOM_TYPE)
    await (await import('./jumpLive')).jumpLive(id)
  // An incoming call already covers every page; a missed one is shown in the chat.
  else if (belongsToCall({ action: type }))
    user.onLine || jump_url('/pages/dialog/index', { id, action: ACTION.message })
  else if (String(type) === ACTION.officialMessage)
    jump_url('/pages/officialAccount/index', { id, action: type })
  else if (!isSameChat(getOpenChat(), createChatKey(id, type)))
    jump_url('/pages/dialog/index', { id, action: type })
}

export const openTappedNotices = (): Promise<void> => onNotificationTap((given) => {
  const payload = readPayload(given)
  if (payload)
    push_two_jump(payload)
})
