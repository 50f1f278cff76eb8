import { createPlayer, hushFilms } from '@/platform/player'
import { sounds } from './core'
import { onNews, raise } from './news'

declare module './news' {
  interface News {
    /** Somebody calls. */
    callVideoPop: void
    /** The call was answered, or is over. */
    stopMusicPop: void
  }
}

/** One ring for the whole app: it begins anew until it is stopped. */
export function followRing(): void {
  const player = createPlayer({ playing() {}, ended: () => raise('callVideoPop'), failed() {} })
  onNews('callVideoPop', () => {
    hushFilms()
    player.play(sounds.call)
  })
  onNews('stopMusicPop', player.stop)
}
