import type { RequestOptions } from '@/frame/useRequest'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { getScheduledBroadcasts } from '@/api/liveHall'
import { syncRemindersOfAnchor } from '@/features/foreshows/reminders'
import { useRequest } from '@/frame/useRequest'

/** Loads somebody's announced broadcasts. Calendar reminders are updated when an announcement has changed. */
export const useForeshows = (uid: number, options?: RequestOptions<ImRoomForeshow[]>) => useRequest(async () => {
  const { data: { content } } = await getScheduledBroadcasts(uid)
  syncRemindersOfAnchor(uid, content).catch(error => console.debug('reminders', error))
  return content
}, options)
