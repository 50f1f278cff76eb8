import { onPanel, panel } from './panel'
import { onPhone } from './shell'

/** What a notice leads to: the action that it tells of, and whose chat or room it is */
export interface NoticePayload {
  type: string
  id: string | number
}

export interface Notice {
  title: string
  text: string
  payload: NoticePayload
}

/** What stands in the tray of a browser */
const shown = new Set<Notification>()

let tell: (payload: unknown) => void = () => {}

/** Phones know notices by number. */
const numberOf = (tag: string) => [...tag].reduce((number, sign) => (number * 31 + sign.charCodeAt(0)) | 0, 7)

/** A chat has one: a newer one takes the place of the last. */
export async function showNotice({ title, text, payload }: Notice): Promise<void> {
  const tag = `${payload.type} ${payload.id}`
  if (onPhone) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.schedule({ notifications: [{ id: numberOf(tag), title, body: text, extra: payload }] })
    return
  }
  if (panel) {
    panel.postMessage({ source: 'mivora-app', type: 'notice', title, text, payload }, location.origin)
    return
  }
  const notice = new Notification(title, { body: text, tag, icon: '/static/logo.svg' })
  shown.add(notice)
  notice.onclose = () => shown.delete(notice)
  notice.onclick = () => {
    window.focus()
    notice.close()
    tell(payload)
  }
}

/** Tells which notice in the system's tray was tapped, also the one that has opened the app. */
export async function followNotices(tapped: (payload: unknown) => void): Promise<void> {
  tell = tapped
  onPanel('notice', ({ payload }) => tapped(payload))
  if (!onPhone)
    return
  const { LocalNotifications } = await import('@capacitor/local-notifications')
  LocalNotifications.addListener('localNotificationActionPerformed', ({ notification }) => tapped(notification.extra))
}

export async function clearNotices(): Promise<void> {
  shown.forEach(notice => notice.close())
  shown.clear()
  if (onPhone)
    await (await import('@capacitor/local-notifications')).LocalNotifications.removeAllDeliveredNotifications()
}
