import { createAudioPlayer, pauseVideos } from '@/platform/player'
import { emitAppEvent, onAppEvent } from './appEvents'
import { sounds } from './core'

declare module './appEvents' {
  interface AppEvents {
    /** Plays the ringtone: a call, incoming or outgoing, waits to be answered. */
    callVideoPop: void
    /** Stops the ringtone: the call was answered or has ended. */
    stopMusicPop: void
  }
}

/**
 * Plays the ringtone in a loop between the events `callVideoPop` and `stopMusicPop`, and pauses videos when it starts.
 */
export function setUpRingtone(): void {
  const player = createAudioPlayer({ playing() {}, ended: () => emitAppEvent('callVideoPop'), failed() {} })
  onAppEvent('callVideoPop', () => {
    pauseVideos()
    player.play(sounds.call)
  })
  onAppEvent('stopMusicPop', player.stop)
}
