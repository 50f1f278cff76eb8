import { onScopeDispose, watch } from 'vue'
import { playTrack } from '@/platform/trackSound'

/** Lets these tracks be heard as long as the scope lasts that asks; one that stays isn't interrupted by another that comes. */
export function playTracks(tracks: () => MediaStreamTrack[]): void {
  const playing = new Map<MediaStreamTrack, () => void>()

  function play(wanted: MediaStreamTrack[]) {
    for (const [track, stop] of playing) {
      if (wanted.includes(track))
        continue
      stop()
      playing.delete(track)
    }
    wanted.filter(track => !playing.has(track)).forEach(track => playing.set(track, playTrack(track)))
  }

  watch(tracks, play, { immediate: true })
  onScopeDispose(() => play([]))
}
