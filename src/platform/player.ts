export interface PlayerListener {
  /** Sound begins or pauses. */
  playing: (playing: boolean) => void
  ended: () => void
  failed: () => void
}

/** Plays one sound at a time. */
export interface Player {
  play: (url: string) => void
  /** Pauses, or goes on where it paused. */
  toggle: () => void
  /** Ends the sound and lets its address go. */
  stop: () => void
}

/** Whatever films a page plays fall silent; calls show theirs as streams. */
export const hushFilms = (): void => document.querySelectorAll<HTMLVideoElement>('video[src]').forEach(film => film.pause())

export function createPlayer(listener: PlayerListener): Player {
  const audio = new Audio()
  audio.onplaying = () => listener.playing(true)
  audio.onpause = () => listener.playing(false)
  audio.onended = () => listener.ended()
  audio.onerror = () => audio.hasAttribute('src') && listener.failed()

  /** A sound that is stopped, or replaced by another, before it has begun hasn't failed. */
  const start = () => void audio.play().catch(error => error.name !== 'AbortError' && console.debug('sound', error))

  return {
    play(url) {
      audio.src = url
      start()
    },
    toggle: () => audio.paused ? start() : audio.pause(),
    stop() {
      audio.pause()
      audio.removeAttribute('src')
      audio.load()
    },
  }
}
