import { onScopeDispose, watch } from 'vue'
import { playLiveAudioTrack } from '@/platform/playLiveAudioTrack'

/**
 * Plays these sound tracks until the current effect scope ends. When the list changes, tracks that stay in it continue
 * without a gap.
 */
export function playSoundTracks(tracks: () => MediaStreamTrack[]): void {
  const playing = new Map<MediaStreamTrack, () => void>()

  function play(current: MediaStreamTrack[]) {
    for (const [track, stop] of playing) {
      if (current.includes(track))
        continue
      stop()
      playing.delete(track)
    }
    current.filter(track => !playing.has(track)).forEach(track => playing.set(track, playLiveAudioTrack(track)))
  }

  watch(tracks, play, { immediate: true })
  onScopeDispose(() => play([]))
}
