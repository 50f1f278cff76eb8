export interface PlayerListener {
  /** Called when playing starts or pauses. */
  playing: (playing: boolean) => void
  ended: () => void
  failed: () => void
}

/** Plays one sound at a time. */
export interface Player {
  play: (url: string) => void
  /** Pauses or resumes. */
  toggle: () => void
  /** Stops and unloads the sound. */
  stop: () => void
}

/** Pauses all videos on the page, except those of calls, which use streams. */
export const pauseVideos = (): void => document.querySelectorAll<HTMLVideoElement>('video[src]').forEach(film => film.pause())

export function createPlayer(listener: PlayerListener): Player {
  const audio = new Audio()
  audio.onplaying = () => listener.playing(true)
  audio.onpause = () => listener.playing(false)
  audio.onended = () => listener.ended()
  audio.onerror = () => audio.hasAttribute('src') && listener.failed()

  /** Starts playing. Being stopped or replaced meanwhile isn't an error. */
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
