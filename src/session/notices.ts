import type { NoticePayload } from '@/platform/notices'
import { jump_url } from '@/frame/navigation'
import { clearNotices, followNotices } from '@/platform/notices'
import { useUser } from '@/store/user'

const LIVE_ROOM = '1200'
const OPEN_AFTER_MS = 1500

/** Opens what a tapped notice tells of: a live room, or the chat of that id. */
export function push_two_jump({ type, id }: NoticePayload): void {
  clearNotices().catch(error => console.debug('notices', error))
  if (!useUser().token)
    return
  setTimeout(() => {
    if (String(type) === LIVE_ROOM)
      jump_url('/pages/live/live_swiper_room', { id })
    else
      jump_url('/pages/dialog/index', { id, action: type })
  }, OPEN_AFTER_MS)
}

export const openTappedNotices = (): Promise<void> => followNotices(push_two_jump)
