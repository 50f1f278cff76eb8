import { createPlayer, pauseVideos } from '@/platform/player'
import { emitAppEvent, onAppEvent } from './appEvents'
import { sounds } from './core'

declare module './appEvents' {
  interface AppEvents {
    /** An incoming call starts ringing. */
    callVideoPop: void
    /** The call was answered or has ended. */
    stopMusicPop: void
  }
}

/** Plays the ringtone in a loop during incoming calls. */
export function setUpRingtone(): void {
  const player = createPlayer({ playing() {}, ended: () => emitAppEvent('callVideoPop'), failed() {} })
  onAppEvent('callVideoPop', () => {
    pauseVideos()
    player.play(sounds.call)
  })
  onAppEvent('stopMusicPop', player.stop)
}
