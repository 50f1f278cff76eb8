import type { InjectionKey, Ref, ShallowRef } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageRow } from '@/data/types'
import { inject, onUnmounted, provide, ref, shallowRef, watch } from 'vue'
import { stableMessageKeyOf } from '@/data/messages/messageKey'
import { onAppEvent } from '@/frame/appEvents'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { createAudioPlayer } from '@/platform/player'

export interface VoicePlayer {
  playing: Ref<MessageKey | undefined>
  toggle: (message: MessageRow, address: string) => void
}

const voicePlayerKey: InjectionKey<VoicePlayer> = Symbol('voices')

/** Returns the page's player for voice messages. */
export const useVoicePlayer = (): VoicePlayer => inject(voicePlayerKey)!

/**
 * Provides the page's player for voice messages, which plays one at a time and stops when the page is left. Returns the
 * message that is playing or paused; setting it to undefined stops the player.
 */
export function provideVoicePlayer(): ShallowRef<MessageRow | undefined> {
  const playing = ref<MessageKey>()
  const current = shallowRef<MessageRow>()

  const clearCurrent = () => playing.value = current.value = undefined
  const player = createAudioPlayer({
    playing: sounds => playing.value = sounds && current.value ? stableMessageKeyOf(current.value) : undefined,
    ended: clearCurrent,
    failed() {
      clearCurrent()
      hint_text('语音无法播放')
    },
  })

  function stop() {
    player.stop()
    clearCurrent()
  }
  usePage().onHide(stop)
  // Stops when a call comes in or the user calls somebody: the other person would hear the message.
  onAppEvent('callVideoPop', stop)
  onUnmounted(stop)
  watch(current, now => now || stop(), { flush: 'post' })

  provide(voicePlayerKey, {
    playing,
    toggle(message, address) {
      if (current.value && stableMessageKeyOf(message) === stableMessageKeyOf(current.value))
        return player.toggle()
      clearCurrent()
      current.value = message
      player.play(address)
    },
  })
  return current
}
