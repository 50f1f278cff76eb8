import type { NotificationPayload } from '@/platform/notifications'
import { pickFieldsFromJson } from '@/common/schema'
import { createChatReference, getOpenChat, isSameChat } from '@/data/chats/chatReference'
import { jump_url } from '@/frame/navigation'
import { clearNotifications, onNotificationTap } from '@/platform/notifications'
import { useUser } from '@/store/user'
import { ACTION, isCallPacket } from '@/wire/packets'
import { waitUntilSessionReady } from '../sessionState'

const LIVE_ROOM_TYPE = '1200'
const OPEN_DELAY_MS = 1500

/**
 * Parses the payload of a tapped notification, which some push services encode as JSON twice. Returns undefined if the
 * type or id is missing.
 */
export function parseNotificationPayload(given: unknown): NotificationPayload | undefined {
  let payload = given
  if (typeof given === 'string' && !pickFieldsFromJson(given, {})) {
    try {
      payload = JSON.parse(given.startsWith('"') ? given : `"${given}"`)
    }
    catch {
      return undefined
    }
  }
  const { type, id } = pickFieldsFromJson(payload, { type: 'text', id: 'text' }) ?? {}
  return type && id ? { type, id } : undefined
}

/**
 * Opens the live room or chat of a tapped notification once the database is open, unless another user has signed in
 * meanwhile.
 */
export async function push_two_jump({ type, id }: NotificationPayload): Promise<void> {
  clearNotifications().catch(error => console.debug('notices', error))
  const user = useUser()
  const { token } = user
  if (!token)
    return
  await Promise.all([waitUntilSessionReady(), new Promise(resolve => setTimeout(resolve, OPEN_DELAY_MS))])
  if (user.token !== token)
    return
  if (String(type) === LIVE_ROOM_TYPE)
    await (await import('./jumpLive')).jumpLive(id)
  // A notification about a call opens the chat with the caller, which shows a missed one-to-one call. During a call or
  // meeting, or on a live seat, the current page stays.
  else if (isCallPacket({ action: type }))
    user.onLine || jump_url('/pages/dialog/index', { id, action: ACTION.message })
  else if (String(type) === ACTION.officialMessage)
    jump_url('/pages/officialAccount/index', { id, action: type })
  else if (!isSameChat(getOpenChat(), createChatReference(id, type)))
    jump_url('/pages/dialog/index', { id, action: type })
}

export const handleNotificationTaps = (): Promise<void> => onNotificationTap((given) => {
  const payload = parseNotificationPayload(given)
  if (payload)
    push_two_jump(payload)
})
