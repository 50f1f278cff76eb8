import type { InjectionKey, Ref, ShallowRef } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageRow } from '@/data/types'
import { inject, onUnmounted, provide, ref, shallowRef, watch } from 'vue'
import { keyOf } from '@/data/messages/messageKey'
import { onNews } from '@/frame/news'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { createPlayer } from '@/platform/player'

export interface Voices {
  /** The message whose sound is heard */
  playing: Ref<MessageKey | undefined>
  toggle: (message: MessageRow, address: string) => void
}

const voicesKey: InjectionKey<Voices> = Symbol('voices')

/** The player of the page that the message stands on */
export const useVoices = (): Voices => inject(voicesKey)!

/**
 * Lets the voice messages of a page sound: one at a time, and none once the page is left. Answers the one that sounds
 * or pauses; it falls silent when nothing is put in its place.
 */
export function provideVoices(): ShallowRef<MessageRow | undefined> {
  const playing = ref<MessageKey>()
  const current = shallowRef<MessageRow>()

  const ends = () => playing.value = current.value = undefined
  const player = createPlayer({
    playing: sounds => playing.value = sounds && current.value ? keyOf(current.value) : undefined,
    ended: ends,
    failed() {
      ends()
      hint_text('语音无法播放')
    },
  })

  function stop() {
    player.stop()
    ends()
  }
  usePage().onHide(stop)
  // Nobody hears both, and whoever answers would have the other one listen.
  onNews('callVideoPop', stop)
  onUnmounted(stop)
  watch(current, now => now || stop(), { flush: 'post' })

  provide(voicesKey, {
    playing,
    toggle(message, address) {
      if (current.value && keyOf(message) === keyOf(current.value))
        return player.toggle()
      ends()
      current.value = message
      player.play(address)
    },
  })
  return current
}
