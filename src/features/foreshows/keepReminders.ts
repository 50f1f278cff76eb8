import { getForeshows } from '@/api/liveHall'
import { followChanges, remindedOf } from './reminders'

/** Announcements that stand in the calendar may have been moved or cancelled while the app was away. */
export async function keepReminders(): Promise<void> {
  for (const userId of remindedOf())
    await getForeshows(userId, true).then(({ data }) => followChanges(userId, data.content)).catch(error => console.debug('reminders', error))
}
