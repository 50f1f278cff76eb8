import { createQueue } from '@/common/flow/createQueue'
import { platform } from './platform'

/** Id of the Android notification shown while running in the background */
const NOTIFICATION_ID = 1
const CHANNEL = 'calls'
const LOW_IMPORTANCE = 2
const MICROPHONE = 128
const NOTIFICATIONS = {
  call: { title: '正在通话', body: '点按返回' },
  live: { title: '直播中', body: '正在后台播放直播' },
}
export type BackgroundReason = keyof typeof NOTIFICATIONS
/**
 * How long the background service runs at least: Android kills an app that ends it before its notification was shown.
 */
const NOTIFICATION_DELAY_MS = 2000

const enqueue = createQueue()
let activeReasons = 0
let isRunning = false
let reason: BackgroundReason = 'call'

async function updateService(): Promise<void> {
  if (isRunning === (activeReasons > 0))
    return
  const { ForegroundService } = await import('@capawesome-team/capacitor-android-foreground-service')
  if (isRunning) {
    await ForegroundService.stopForegroundService()
    isRunning = false
    return
  }
  // Creating a notification channel fails on Android versions before 8, which have none.
  await ForegroundService.createNotificationChannel({ id: CHANNEL, name: '通话', importance: LOW_IMPORTANCE }).catch(() => {})
  await ForegroundService.startForegroundService({
    id: NOTIFICATION_ID,
    ...NOTIFICATIONS[reason],
    smallIcon: 'ic_stat_call',
    notificationChannelId: CHANNEL,
    serviceType: MICROPHONE,
  })
  isRunning = true
  await new Promise(resolve => setTimeout(resolve, NOTIFICATION_DELAY_MS))
}

/**
 * Keeps the app running in the background during a call or live room, with a notification on Android. iPhones do this
 * by themselves while sound is playing. On Android, the microphone must be open already. Returns a function that ends
 * it.
 */
export function keepRunningInBackground(backgroundReason: BackgroundReason = 'call'): () => void {
  if (platform !== 'android')
    return () => {}
  const update = () => void enqueue(updateService).catch(error => console.debug('background', error))
  activeReasons++
  reason = backgroundReason
  update()
  let ended = false
  return () => {
    activeReasons -= ended ? 0 : 1
    ended = true
    update()
  }
}
