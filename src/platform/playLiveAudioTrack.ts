/**
 * Plays a live audio track, such as a speaker's in a live room, until the returned function is called. If the browser
 * blocks autoplay, the sound starts when the user next touches the screen.
 */
export function playLiveAudioTrack(track: MediaStreamTrack): () => void {
  const audio = new Audio()
  audio.srcObject = new MediaStream([track])
  const touched = new AbortController()
  const play = () => audio.play().then(() => touched.abort(), error => console.debug('sound', error))
  addEventListener('pointerdown', play, { signal: touched.signal })
  play()
  return () => {
    touched.abort()
    audio.pause()
    audio.srcObject = null
  }
}
