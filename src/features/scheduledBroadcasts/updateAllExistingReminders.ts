import { getScheduledBroadcastsOf } from '@/api/liveHall'
import { anchorsWithReminders, updateExistingRemindersOfAnchor } from './reminders'

/**
 * Updates all calendar reminders of scheduled broadcasts, which may have been moved or cancelled while the app was
 * closed.
 */
export async function updateAllExistingReminders(): Promise<void> {
  for (const userId of anchorsWithReminders())
    await getScheduledBroadcastsOf(userId, true).then(({ data }) => updateExistingRemindersOfAnchor(userId, data.content)).catch(error => console.debug('reminders', error))
}
