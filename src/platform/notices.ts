import { onPanel } from './panel'
import { onPhone } from './shell'

export interface NoticePayload {
  type: string
  id: string | number
}

/** Tells which notice in the system's tray was tapped. */
export async function followNotices(tapped: (payload: NoticePayload) => void): Promise<void> {
  onPanel('notice', ({ payload }) => tapped(payload))
  if (!onPhone)
    return
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => tapped(notification.extra))
}

export async function clearNotices(): Promise<void> {
  if (onPhone)
    await (await import('@capacitor/local-notifications')).LocalNotifications.removeAllDeliveredNotifications()
}
