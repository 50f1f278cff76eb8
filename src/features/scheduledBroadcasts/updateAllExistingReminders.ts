import { anchorsWithReminders, fetchScheduleAndUpdateReminders } from './reminders'

/**
 * Updates all calendar reminders of scheduled broadcasts, which may have been moved or cancelled while the app was
 * closed.
 */
export async function updateAllExistingReminders(): Promise<void> {
  for (const userId of anchorsWithReminders())
    await fetchScheduleAndUpdateReminders(userId, true).catch(error => console.debug('reminders', error))
}
