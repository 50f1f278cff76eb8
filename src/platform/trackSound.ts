/** Lets a track be heard until the answer is called. Before the first touch a browser may keep silent: then it sounds with that touch. */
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
