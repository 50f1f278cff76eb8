import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { anchorsWithReminders, syncRemindersOfAnchor } from './reminders'

/**
 * Updates the calendar reminders of all scheduled broadcasts, which may have been moved or cancelled while the app was
 * closed.
 */
export async function syncAllReminders(): Promise<void> {
  for (const userId of anchorsWithReminders())
    await getScheduledBroadcastsOf(userId, true).then(({ data }) => syncRemindersOfAnchor(userId, data.content)).catch(error => console.debug('reminders', error))
}
