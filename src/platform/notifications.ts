import { restoreIconBadge } from './badge'
import { devPanel, onPanelMessage } from './devPanel'
import { isNativeApp, platform } from './platform'

/** What a notification opens: a packet's action with the id of the chat or room */
export interface NotificationPayload {
  type: string
  id: string | number
}

export interface SystemNotification {
  title: string
  text: string
  payload: NotificationPayload
}

/** Notifications shown by the browser, by tag */
const shown = new Map<string, Notification>()

let onTap: (payload: unknown) => void = () => {}

const tagOf = ({ type, id }: NotificationPayload) => `${type} ${id}`

/** iPhones need a sound name, and play the default sound for an unknown one. On Android, the channel defines the sound. */
const SOUND = platform === 'ios' ? { sound: 'default' } : {}

/** Converts a tag to the numeric id that phones need. */
const notificationIdOf = (tag: string) => [...tag].reduce((number, sign) => (number * 31 + sign.charCodeAt(0)) | 0, 7)

/** Shows a notification. A chat has at most one; a new one replaces it. */
export async function showNotification({ title, text, payload }: SystemNotification): Promise<void> {
  const tag = tagOf(payload)
  if (isNativeApp) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.schedule({ notifications: [{ id: notificationIdOf(tag), title, body: text, extra: payload, ...SOUND }] })
    return
  }
  if (devPanel) {
    devPanel.postMessage({ source: 'mivora-app', type: 'notice', title, text, payload }, location.origin)
    return
  }
  const notice = new Notification(title, { body: text, tag, icon: '/static/logo.svg' })
  shown.set(tag, notice)
  notice.onclose = () => shown.get(tag) === notice && shown.delete(tag)
  notice.onclick = () => {
    window.focus()
    notice.close()
    onTap(payload)
  }
}

/** Removes the notification of a chat. */
export async function closeNotification(payload: NotificationPayload): Promise<void> {
  const tag = tagOf(payload)
  if (isNativeApp) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.removeDeliveredNotifications({ notifications: [{ id: notificationIdOf(tag), title: '', body: '' }] })
  }
  devPanel?.postMessage({ source: 'mivora-app', type: 'noticeGone', payload }, location.origin)
  shown.get(tag)?.close()
  shown.delete(tag)
}

/** Calls `tapped` when the user taps a notification, also for the one that has started the app. */
export async function onNotificationTap(tapped: (payload: unknown) => void): Promise<void> {
  onTap = tapped
  onPanelMessage('notice', ({ payload }) => tapped(payload))
  if (!isNativeApp)
    return
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => tapped(notification.extra))
}

export async function clearNotifications(): Promise<void> {
  shown.forEach(notice => notice.close())
  shown.clear()
  if (!isNativeApp)
    return
  await (await import('@capacitor/local-notifications')).LocalNotifications.removeAllDeliveredNotifications()
  // On iPhones, this also clears the icon's badge.
  await restoreIconBadge()
}
