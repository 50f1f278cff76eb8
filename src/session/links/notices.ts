import type { NoticePayload } from '@/platform/notices'
import { readFields } from '@/common/read'
import { chatKey, openChat, sameChat } from '@/data/chats/chatKind'
import { jump_url } from '@/frame/navigation'
import { clearNotices, followNotices } from '@/platform/notices'
import { useUser } from '@/store/user'
import { ACTION, isOfCall } from '@/wire/packets'
import { whenReady } from '../state'

const LIVE_ROOM = '1200'
const OPEN_AFTER_MS = 1500

/** Push services hand the text over as it is, or written as a text within a text. */
export function readPayload(given: unknown): NoticePayload | undefined {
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

/** Opens what a tapped notice tells of: a live room, or the chat of that id. It is for who is signed in now, and for nobody after him. */
export async function push_two_jump({ type, id }: NoticePayload): Promise<void> {
  clearNotices().catch(error => console.debug('notices', error))
  const user = useUser()
  const { token } = user
  if (!token)
    return
  await Promise.all([whenReady(), new Promise(resolve => setTimeout(resolve, OPEN_AFTER_MS))])
  if (user.token !== token)
    return
  if (String(type) === LIVE_ROOM)
    await (await import('./jumpLive')).jumpLive(id)
  // What still rings shows itself above every page; of what was missed the chat tells.
  else if (isOfCall({ action: type }))
    user.onLine || jump_url('/pages/dialog/index', { id, action: ACTION.message })
  else if (String(type) === ACTION.officialMessage)
    jump_url('/pages/officialAccount/index', { id, action: type })
  else if (!sameChat(openChat(), chatKey(id, type)))
    jump_url('/pages/dialog/index', { id, action: type })
}

export const openTappedNotices = (): Promise<void> => followNotices((given) => {
  const payload = readPayload(given)
  if (payload)
    push_two_jump(payload)
})
