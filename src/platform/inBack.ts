import { turns } from '@/common/flow/turns'
import { shell } from './shell'

/** Android knows the notice by this number, and by what it belongs to. */
const NOTICE = 1
const CHANNEL = 'calls'
const QUIET = 2
const MICROPHONE = 128
const NOTICES = {
  call: { title: '正在通话', body: '点按返回' },
  live: { title: '直播中', body: '正在后台播放直播' },
}
export type InBack = keyof typeof NOTICES
/** Android ends an app that takes its notice away before it has come up. */
const COMES_UP_MS = 2000

const inTurn = turns()
let speakers = 0
let runs = false
let notice: InBack = 'call'

async function apply(): Promise<void> {
  if (runs === (speakers > 0))
    return
  const { ForegroundService } = await import('@capawesome-team/capacitor-android-foreground-service')
  if (runs) {
    await ForegroundService.stopForegroundService()
    runs = false
    return
  }
  // Before Android 8 notices had no channels.
  await ForegroundService.createNotificationChannel({ id: CHANNEL, name: '通话', importance: QUIET }).catch(() => {})
  await ForegroundService.startForegroundService({
    id: NOTICE,
    ...NOTICES[notice],
    smallIcon: 'ic_stat_call',
    notificationChannelId: CHANNEL,
    serviceType: MICROPHONE,
  })
  runs = true
  await new Promise(resolve => setTimeout(resolve, COMES_UP_MS))
}

/**
 * For as long as somebody talks with others the app goes on in the back. On Android a notice says so;
 * iPhones let an app go on that sounds. The microphone must be open already. Returns what ends it.
 */
export function goOnInBack(what: InBack = 'call'): () => void {
  if (shell !== 'android')
    return () => {}
  const follow = () => void inTurn(apply).catch(error => console.debug('background', error))
  speakers++
  notice = what
  follow()
  let ended = false
  return () => {
    speakers -= ended ? 0 : 1
    ended = true
    follow()
  }
}
