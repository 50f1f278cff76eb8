import type { InjectionKey, Ref } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import { inject, onUnmounted, provide, ref } from 'vue'
import { hint_text } from '@/frame/overlays'
import { usePage } from '@/frame/page'
import { createPlayer } from '@/platform/player'

export interface Voices {
  /** The message whose sound is heard */
  playing: Ref<MessageKey | undefined>
  toggle: (message: MessageKey, address: string) => void
}

const voicesKey: InjectionKey<Voices> = Symbol('voices')

/** The player of the page that the message stands on */
export const useVoices = (): Voices => inject(voicesKey)!

/** Lets the voice messages of a page sound: one at a time, and none once the page is left. */
export function provideVoices(): void {
  const playing = ref<MessageKey>()
  /** Sounding or paused */
  let current: MessageKey | undefined

  const ends = () => playing.value = current = undefined
  const player = createPlayer({
    playing: sounds => playing.value = sounds ? current : undefined,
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
  onUnmounted(stop)

  provide(voicesKey, {
    playing,
    toggle(message, address) {
      if (message === current)
        return player.toggle()
      ends()
      current = message
      player.play(address)
    },
  })
}
