export interface AudioPlayerListener {
  /** Called with true when the sound starts and with false when it pauses. */
  playing: (playing: boolean) => void
  ended: () => void
  failed: () => void
}

/** Plays one sound at a time; `play` replaces the current one. */
export interface AudioPlayer {
  play: (url: string) => void
  /** Pauses or resumes the sound. */
  toggle: () => void
  /** Stops and unloads the sound. */
  stop: () => void
}

/** Pauses all videos in the app except live streams, such as those of calls. */
export const pauseVideos = (): void => document.querySelectorAll<HTMLVideoElement>('video[src]').forEach(video => video.pause())

export function createAudioPlayer(listener: AudioPlayerListener): AudioPlayer {
  const audio = new Audio()
  audio.onplaying = () => listener.playing(true)
  audio.onpause = () => listener.playing(false)
  audio.onended = () => listener.ended()
  audio.onerror = () => audio.hasAttribute('src') && listener.failed()

  /** Starts or resumes the sound. It isn't an error if the sound is stopped or replaced before it starts. */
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
