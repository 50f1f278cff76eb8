import { reapplyIconBadge } from './badge'
import { devPanel, onDevPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/**
 * The chat or room that a tapped notification opens: `type` is the action of the packet that caused the notification.
 */
export interface NotificationPayload {
  type: string
  id: string | number
}

export interface SystemNotification {
  title: string
  text: string
  payload: NotificationPayload
}

/** The notifications that the browser is showing, by tag */
const browserNotifications = new Map<string, Notification>()

let onTap: (payload: unknown) => void = () => {}

const tagOf = ({ type, id }: NotificationPayload) => `${type} ${id}`

/**
 * iPhones are silent without the name of a sound, and play their default sound for an unknown name. On Android, the
 * notification channel determines the sound, and by default each notification would open the system's settings for
 * exact alarms, which this app doesn't need.
 */
const PLATFORM_OPTIONS = platform === 'ios' ? { sound: 'default' } : { isExactNotification: false }

/** Converts a notification's tag to the numeric id that phones need. */
const notificationIdOf = (tag: string) => [...tag].reduce((number, sign) => (number * 31 + sign.charCodeAt(0)) | 0, 7)

/** Shows a notification. It replaces the previous one of the same chat. */
export async function showNotification({ title, text, payload }: SystemNotification): Promise<void> {
  const tag = tagOf(payload)
  if (isNativeApp) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.schedule({ notifications: [{ id: notificationIdOf(tag), title, body: text, extra: payload, ...PLATFORM_OPTIONS }] })
    return
  }
  if (devPanel) {
    devPanel.postMessage({ source: 'mivora-app', type: 'notice', title, text, payload }, location.origin)
    return
  }
  const notice = new Notification(title, { body: text, tag, icon: '/static/logo.svg' })
  browserNotifications.set(tag, notice)
  notice.onclose = () => browserNotifications.get(tag) === notice && browserNotifications.delete(tag)
  notice.onclick = () => {
    window.focus()
    notice.close()
    onTap(payload)
  }
}

/** Removes a simulated notification from the developer panel; without `payload`, all of them. */
const removeFromDevPanel = (payload?: NotificationPayload) =>
  devPanel?.postMessage({ source: 'mivora-app', type: 'noticeGone', payload }, location.origin)

/** Removes the notification of a chat. */
export async function closeNotification(payload: NotificationPayload): Promise<void> {
  const tag = tagOf(payload)
  if (isNativeApp) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.removeDeliveredNotifications({ notifications: [{ id: notificationIdOf(tag), title: '', body: '' }] })
  }
  removeFromDevPanel(payload)
  browserNotifications.get(tag)?.close()
  browserNotifications.delete(tag)
}

/** Calls `tapped` when the user taps a notification, also for the one that has started the app. */
export async function onNotificationTap(tapped: (payload: unknown) => void): Promise<void> {
  onTap = tapped
  onDevPanelMessage('notice', ({ payload }) => tapped(payload))
  if (!isNativeApp)
    return
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => tapped(notification.extra))
}

export async function clearNotifications(): Promise<void> {
  removeFromDevPanel()
  browserNotifications.forEach(notice => notice.close())
  browserNotifications.clear()
  if (!isNativeApp)
    return
  await (await import('@capacitor/local-notifications')).LocalNotifications.removeAllDeliveredNotifications()
  // On iPhones, removing all notifications also removes the number on the app's icon.
  await reapplyIconBadge()
}
