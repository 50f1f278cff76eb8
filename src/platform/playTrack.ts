/** Plays an audio track until the returned function is called. If the browser blocks autoplay, it starts with the next touch. */
export function playTrack(track: MediaStreamTrack): () => void {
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
