import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { anchorsWithReminders, updateRemindersOfAnchor } from './reminders'

/**
 * Updates all calendar reminders of scheduled broadcasts, which may have been moved or cancelled while the app was
 * closed.
 */
export async function updateAllReminders(): Promise<void> {
  for (const userId of anchorsWithReminders())
    await getScheduledBroadcastsOf(userId, true).then(({ data }) => updateRemindersOfAnchor(userId, data.content)).catch(error => console.debug('reminders', error))
}
