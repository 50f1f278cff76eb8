import { getScheduledBroadcasts } from '@/api/liveHall'
import { anchorsWithReminders, syncRemindersOfAnchor } from './reminders'

/** Updates the calendar entries of announced broadcasts, which may have been moved or cancelled while the app was closed. */
export async function updateReminders(): Promise<void> {
  for (const userId of anchorsWithReminders())
    await getScheduledBroadcasts(userId, true).then(({ data }) => syncRemindersOfAnchor(userId, data.content)).catch(error => console.debug('reminders', error))
}
