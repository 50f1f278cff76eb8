import type { GoodsContext } from './chats/goodsChat'
import type { featureHandlers, PacketHandler } from '@/messaging/featureHandlers'
import { watch } from 'vue'
import { missingContacts } from '@/data/missingContacts'
import { currentDatabase } from '@/db/currentDatabase'
import { onAppEvent } from '@/frame/appEvents'
import { registerLazyHandler } from '@/messaging/featureHandlers'
import { eventQueue } from '@/messaging/queues'
import { callPlugin } from '@/platform/callPlugin'
import { onDevPanelMessage } from '@/platform/devPanel'
import { sessionState } from '@/session/sessionState'
import { getItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { startCheckingPendingPayments } from './payment/pendingPayments'
import { startMessageIndexing } from './search/updateSearchIndex'

/**
 * The functions that handle the packets of each feature. Their modules are loaded when the first such packet arrives.
 */
const handlers: Partial<Record<keyof typeof featureHandlers, () => Promise<PacketHandler>>> = {
  pushMessage: async () => (await import('./notices/pushMessage')).pushMessage,
  checkCall: async () => callPlugin ? (await import('./calls/nativeRtc')).checkNativeCall : (await import('./calls/packets')).checkCall,
  get_payment: async () => (await import('./payment/paymentResults')).get_payment,
  liveMsg: () => import('./live/packets').then(({ liveMsg }) => liveMsg),
  trainDetailMsg: async () => (await import('./trains/packets')).trainDetailMsg,
  checkLiveKit: () => import('./meetings/packets').then(({ checkLiveKit }) => checkLiveKit),
}

for (const [name, load] of Object.entries(handlers))
  registerLazyHandler(name as keyof typeof featureHandlers, load)

if (callPlugin)
  import('./calls/nativeRtc').then(({ connectCallPlugin }) => connectCallPlugin())

/**
 * Saves the records of calls that were interrupted when the app was closed. Runs before new packets are handled, so
 * that these calls don't count as missed.
 */
watch(() => sessionState.phase, (phase) => {
  const { user } = useUser()
  if (phase === 'ready' && user && getItem(`${user.id}_CALL_NOTES`)?.length)
    eventQueue(async () => (await import('./calls/callRecords')).savePendingCallRecords()).catch(error => console.error('calls', error))
}, { immediate: true })

onAppEvent('avatarChanged', async uid => (await import('./groups/groupPicture')).redrawGroupPicturesOfMember(uid).catch(error => console.debug('group pictures', error)))

/** Restores messages from the server if the database file was damaged or lost. */
const restoreMessages = async () => (await import('./chats/restoreMessagesAfterDataLoss')).restoreMessagesAfterDataLoss().catch(error => console.debug('lost chats', error))
watch(() => sessionState.phase === 'ready' && !missingContacts.value, ready => ready && restoreMessages(), { immediate: true })
onAppEvent('channelConnected', () => sessionState.phase === 'ready' && !missingContacts.value && restoreMessages())

startMessageIndexing()
startCheckingPendingPayments()
onDevPanelMessage('goods', async ({ context }) => (await import('./chats/goodsChat')).openGoodsChat(context as GoodsContext))

/** Posts red packets that were paid for but not sent to their groups before the app was closed. */
const postRedPackets = async () => (await import('./redPackets/postPaidRedPacket')).postUnsentRedPackets().catch(error => console.debug('red packets', error))
watch(currentDatabase, db => db && postRedPackets(), { immediate: true })
onAppEvent('networkBack', postRedPackets)

/**
 * Once the message channel is connected again, checks whether unconfirmed messages have arrived, and sends read
 * receipts that failed.
 */
onAppEvent('channelConnected', async () => {
  const [{ checkUnconfirmedMessages }, { retryReadReceipts }] = await Promise.all([import('./chats/findSentMessageOnServer'), import('./chats/receipts')])
  checkUnconfirmedMessages().catch(error => console.debug('messages', error))
  retryReadReceipts()
})

/**
 * Delay before deleting the files of messages that were deleted unsent, so that it doesn't slow down the app's start
 */
const CLEAN_UP_DELAY_MS = 60_000
setTimeout(async () => (await import('./chats/uploads')).deleteUnusedOutgoingFiles().catch(error => console.debug('files', error)), CLEAN_UP_DELAY_MS)

const REMINDERS_DELAY_MS = 5000
setTimeout(async () => (await import('./scheduledBroadcasts/updateAllExistingReminders')).updateAllExistingReminders(), REMINDERS_DELAY_MS)
