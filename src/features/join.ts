/*
 * Connects features to what sets them off: packets, news, panels, timers and changes of the
 * session or database. Importing it is enough, since the registrations run at the top level. Most
 * handlers import their feature only when they run, which keeps that code out of the start. The
 * watchers are immediate, so a state reached before this module loads counts as well.
 */
import type { GoodsContext } from './chats/goods'
import type { Relay, relays } from '@/messaging/relays'
import { watch } from 'vue'
import { missingLists } from '@/data/missingLists'
import { current } from '@/db/session'
import { onNews } from '@/frame/news'
import { inOrder } from '@/messaging/lane'
import { relayTo } from '@/messaging/relays'
import { callPlugin } from '@/platform/callPlugin'
import { onPanel } from '@/platform/panel'
import { state } from '@/session/state'
import { getItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { followPayments } from './payment/waiting'
import { keepIndex } from './search/indexing'

/** What takes the packets of a feature */
const takers: Partial<Record<keyof typeof relays, () => Promise<Relay>>> = {
  pushMessage: async () => (await import('./notices/pushMessage')).pushMessage,
  // The choice is made when the loader runs: with the plugin, native code takes the call packets,
  // otherwise the web version does.
  checkCall: async () => callPlugin ? (await import('./calls/nativeRtc')).checkNativeCall : (await import('./calls/packets')).checkCall,
  get_payment: async () => (await import('./payment/results')).get_payment,
  liveMsg: () => import('./live/packets').then(({ liveMsg }) => liveMsg),
  trainDetailMsg: async () => (await import('./trains/packets')).trainDetailMsg,
  checkLiveKit: () => import('./meetings/packets').then(({ checkLiveKit }) => checkLiveKit),
}

// Object.entries widens the keys to string, hence the cast. The loaders are handed over without
// being called.
for (const [name, load] of Object.entries(takers))
  relayTo(name as keyof typeof relays, load)

if (callPlugin)
  import('./calls/nativeRtc').then(({ followUser }) => followUser())

/** The app may have ended with a call. Its record comes before the server says that the call was missed. */
watch(() => state.phase, (phase) => {
  const { user } = useUser()
  // With no notes, or an empty list, the records module isn't even imported.
  if (phase === 'ready' && user && getItem(`${user.id}_CALL_NOTES`)?.length)
    inOrder(async () => (await import('./calls/records')).keepNotedCalls()).catch(error => console.error('calls', error))
}, { immediate: true })

onNews('newFace', async uid => (await import('./groups/mosaic')).redrawGroupsWith(uid).catch(error => console.debug('group pictures', error)))

/** A damaged file has been replaced. */
const fetchLost = async () => (await import('./chats/fetchLost')).fetchLost().catch(error => console.debug('lost chats', error))
// The source is a single boolean, so this fires when both conditions come to hold together,
// whichever was last.
watch(() => state.phase === 'ready' && !missingLists.value, ready => ready && fetchLost(), { immediate: true })
// A renewed channel doesn't change that boolean, so the watcher alone wouldn't try again.
onNews('channelStands', () => state.phase === 'ready' && !missingLists.value && fetchLost())

keepIndex()
followPayments()
onPanel('goods', async ({ context }) => (await import('./chats/goods')).chatAboutGoods(context as GoodsContext))

/** What was paid for before the app was closed */
const lookForPackets = async () => (await import('./redPackets/post')).postForgotten().catch(error => console.debug('red packets', error))
// Runs for each database that becomes current, and skips the moments without one.
watch(current, db => db && lookForPackets(), { immediate: true })
onNews('networkBack', lookForPackets)

/** What the lost line has kept from being answered or said */
onNews('channelStands', async () => {
  const [{ recogniseArrived }, { tellAuthorsAgain }] = await Promise.all([import('./chats/arrived'), import('./chats/receipts')])
  // Not awaited, so the receipts neither wait for the recognition nor depend on its success.
  recogniseArrived().catch(error => console.debug('messages', error))
  tellAuthorsAgain()
})

/** When the app has nothing better to do */
const TIDY_AFTER_MS = 60_000
// Runs once per start, a minute after this module has loaded.
setTimeout(async () => (await import('./chats/uploads')).tidyFiles().catch(error => console.debug('files', error)), TIDY_AFTER_MS)

const LOOK_AFTER_MS = 5000
setTimeout(async () => (await import('./foreshows/keepReminders')).keepReminders(), LOOK_AFTER_MS)
