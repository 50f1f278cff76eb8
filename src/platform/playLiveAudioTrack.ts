/**
 * Plays a live audio track, such as another participant's of a call, until the returned function is called. If the
 * browser blocks autoplay, for example after a reload, the sound starts at the user's next tap.
 */
export function playLiveAudioTrack(track: MediaStreamTrack, audio: HTMLAudioElement = new Audio()): () => void {
  audio.srcObject = new MediaStream([track])
  const stopped = new AbortController()
  const play = () => audio.play().then(() => stopped.abort(), error => console.debug('sound', error))
  // Not `pointerdown`: on touch screens, browsers allow sound only once the finger is lifted.
  addEventListener('click', play, { capture: true, signal: stopped.signal })
  play()
  return () => {
    stopped.abort()
    audio.pause()
    audio.srcObject = null
  }
}
