import { showIconBadge } from './badge'
import { onPanel, panel } from './panel'
import { onPhone, shell } from './shell'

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

/** What stands in the tray of a browser, by its tag */
const shown = new Map<string, Notification>()

let tell: (payload: unknown) => void = () => {}

const tagOf = ({ type, id }: NoticePayload) => `${type} ${id}`

/** An iPhone plays a sound only when one is named, and its own for a name that it doesn't know. Android's channels have theirs. */
const SOUND = shell === 'ios' ? { sound: 'default' } : {}

/** Phones know notices by number. */
const numberOf = (tag: string) => [...tag].reduce((number, sign) => (number * 31 + sign.charCodeAt(0)) | 0, 7)

/** A chat has one: a newer one takes the place of the last. */
export async function showNotice({ title, text, payload }: Notice): Promise<void> {
  const tag = tagOf(payload)
  if (onPhone) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.schedule({ notifications: [{ id: numberOf(tag), title, body: text, extra: payload, ...SOUND }] })
    return
  }
  if (panel) {
    panel.postMessage({ source: 'mivora-app', type: 'notice', title, text, payload }, location.origin)
    return
  }
  const notice = new Notification(title, { body: text, tag, icon: '/static/logo.svg' })
  shown.set(tag, notice)
  notice.onclose = () => shown.get(tag) === notice && shown.delete(tag)
  notice.onclick = () => {
    window.focus()
    notice.close()
    tell(payload)
  }
}

/** Takes the notice of a chat away. */
export async function closeNotice(payload: NoticePayload): Promise<void> {
  const tag = tagOf(payload)
  if (onPhone) {
    const { LocalNotifications } = await import('@capacitor/local-notifications')
    await LocalNotifications.removeDeliveredNotifications({ notifications: [{ id: numberOf(tag), title: '', body: '' }] })
  }
  panel?.postMessage({ source: 'mivora-app', type: 'noticeGone', payload }, location.origin)
  shown.get(tag)?.close()
  shown.delete(tag)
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
  if (!onPhone)
    return
  await (await import('@capacitor/local-notifications')).LocalNotifications.removeAllDeliveredNotifications()
  // iPhones take the number on the icon along.
  await showIconBadge()
}
