import type { RequestOptions } from '@/frame/useRequest'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { updateExistingRemindersOfAnchor } from '@/features/scheduledBroadcasts/reminders'
import { useRequest } from '@/frame/useRequest'

/** Loads somebody's scheduled broadcasts, and updates the user's calendar reminders for those that have changed. */
export const fetchScheduleAndUpdateReminders = (uid: number, options?: RequestOptions<ImRoomForeshow[]>) => useRequest(async () => {
  const { data: { content } } = await getScheduledBroadcastsOf(uid)
  updateExistingRemindersOfAnchor(uid, content).catch(error => console.debug('reminders', error))
  return content
}, options)
