import type { RoomChat } from './chat'
import type { LiveSessionContext } from './context'
import { shallowRef, watch, watchEffect } from 'vue'
import { isNoResponseError } from '@/api/client'
import { createQueue } from '@/common/flow/createQueue'
import { toastIfDeviceNotOpened } from '@/features/media/deviceErrors'
import { toast } from '@/frame/overlays'
import { ROOM_MESSAGE_TYPE } from '@/wire/roomEngine'

const RETRY_DELAY_MS = 2000

/**
 * Controls the user's microphone while on a seat. What the user and the others see as "muted" always follows what the
 * device really does.
 */
export function createOwnSeatMicrophone(context: LiveSessionContext, chat: RoomChat) {
  const { me, isAnchor, state, devices } = context
  /** Runs changes of the seat and its microphone one after the other. */
  const enqueue = createQueue()
  /** The user's seat as in the server's list; undefined without a seat */
  const seat = shallowRef<{ isMuted: boolean }>()

  watchEffect(() => {
    const { isSilenced, isMicrophoneOn } = devices.media
    state.ownMicrophone = isSilenced ? 'banned' : isMicrophoneOn || !seat.value ? 'open' : 'muted'
  }, { flush: 'sync' })

  async function syncMuteState() {
    // An anchor who returns to a running broadcast isn't muted: the microphone is closed until the anchor continues it.
    if (isAnchor && !devices.holdsCallSlot)
      return
    const isOn = devices.media.isMicrophoneOn
    if (seat.value?.isMuted !== isOn)
      return
    try {
      await chat.sendCommand(isOn ? ROOM_MESSAGE_TYPE.microphoneOn : ROOM_MESSAGE_TYPE.microphoneOff, isOn ? '您取消静音了' : '您静音了', { receiveId: me.id }, true)
    }
    catch (error) {
      console.debug('microphone', error)
      if (isNoResponseError(error))
        context.after(RETRY_DELAY_MS, () => enqueue(syncMuteState))
    }
  }
  watch(() => [devices.media.isMicrophoneOn, devices.holdsCallSlot, seat.value], () => enqueue(syncMuteState))

  async function open(isOn: boolean) {
    await toastIfDeviceNotOpened('麦克风', devices.setMicrophone(isOn))
    if (!context.isOpen())
      devices.closeMicrophone()
  }

  return {
    /** Opens the microphone, unless the user has lost the seat meanwhile. */
    openOnSeat: () => enqueue(async () => {
      if (seat.value)
        await open(true)
    }),
    /** Applies the user's seat from the server's list. */
    updateSeat(own: { isMuted: boolean, isBanned: boolean }) {
      seat.value = own
      // Applies only muting by managers. A mute chosen by the user stays, whatever managers do.
      if (own.isBanned === devices.media.isSilenced)
        return
      devices.setSilenced(own.isBanned)
      toast(own.isBanned ? '您被禁麦了' : '您的麦解禁了')
    },
    releaseMicrophone() {
      seat.value = undefined
      devices.closeMicrophone()
    },
    /** Mutes the microphone before leaving the seat. If leaving fails, it stays muted until the user unmutes it. */
    async leave(work: () => Promise<void>) {
      const closing = devices.setMicrophone(false)
      await enqueue(() => closing.then(work))
    },
    async setMuted(isMuted: boolean) {
      if (devices.media.isSilenced)
        return toast('您被禁麦了')
      await open(!isMuted)
      if (devices.media.isMicrophoneOn !== isMuted)
        toast(isMuted ? '您静音了' : '您取消静音了')
    },
  }
}
