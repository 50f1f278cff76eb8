import type { RequestOptions } from '@/frame/useRequest'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { updateRemindersOfAnchor } from '@/features/scheduledBroadcasts/reminders'
import { useRequest } from '@/frame/useRequest'

/** Loads somebody's scheduled broadcasts, and updates the user's calendar reminders for those that have changed. */
export const useAnchorSchedule = (uid: number, options?: RequestOptions<ImRoomForeshow[]>) => useRequest(async () => {
  const { data: { content } } = await getScheduledBroadcastsOf(uid)
  updateRemindersOfAnchor(uid, content).catch(error => console.debug('reminders', error))
  return content
}, options)
