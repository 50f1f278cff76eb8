import type { Talk } from './talk'
import type { Visit } from './visit'
import { shallowRef, watch, watchEffect } from 'vue'
import { turns } from '@/common/flow/turns'
import { ensureOpened } from '@/features/media/attempts'
import { toast } from '@/frame/overlays'
import { SAYS } from '@/wire/roomEngine'

/** The own microphone on a seat. What its owner sees and what the others read of it is what the device does, whoever has opened it. */
export function microphoneIn(visit: Visit, talk: Talk) {
  const { me, state, devices } = visit
  /** One thing after the other is said of the own seat. */
  const inTurn = turns()
  /** As the server's list has it */
  const seat = shallowRef<{ isMuted: boolean }>()

  watchEffect(() => {
    const { isSilenced, isMicrophoneOn } = devices.media
    state.ownMicrophone = isSilenced ? 'banned' : isMicrophoneOn || !seat.value ? 'open' : 'muted'
  }, { flush: 'sync' })

  async function agree() {
    const isOn = devices.media.isMicrophoneOn
    if (seat.value?.isMuted === isOn)
      await talk.order(isOn ? SAYS.microphoneOn : SAYS.microphoneOff, isOn ? '您取消静音了' : '您静音了', { receiveId: me.id }, true).catch(error => console.debug('microphone', error))
  }
  watch(() => [devices.media.isMicrophoneOn, seat.value], () => inTurn(agree))

  async function open(isOn: boolean) {
    await ensureOpened('麦克风', devices.setMicrophone(isOn))
    if (!visit.isOpen())
      devices.closeMicrophone()
  }

  return {
    /** `opens`: the user has just got the seat that he wanted. */
    sit(own: { isMuted: boolean, isBanned: boolean }, opens = false) {
      seat.value = own
      if (opens && !devices.media.sound)
        inTurn(async () => seat.value && open(true))
      // The server closes or opens nothing here by itself: an own mute stays one, whatever managers do.
      if (own.isBanned === devices.media.isSilenced)
        return
      devices.silence(own.isBanned)
      toast(own.isBanned ? '您被禁麦了' : '您的麦解禁了')
    },
    rise() {
      seat.value = undefined
      devices.closeMicrophone()
    },
    /** Nobody hears what is said on the way out. Still on the seat, who wanted to go opens the microphone again himself. */
    async leave(work: () => Promise<void>) {
      const closing = devices.setMicrophone(false)
      await inTurn(() => closing.then(work))
    },
    async mute(isMuted: boolean) {
      if (devices.media.isSilenced)
        return toast('您被禁麦了')
      await open(!isMuted)
      if (devices.media.isMicrophoneOn !== isMuted)
        toast(isMuted ? '您静音了' : '您取消静音了')
    },
  }
}
