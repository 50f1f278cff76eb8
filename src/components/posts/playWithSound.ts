import { ref } from 'vue'

/** Whether videos must be muted: browsers allow sound only after the user has touched the page. */
export const areVideosMuted = ref(false)

/** Plays a video with sound, or muted if the browser doesn't allow sound yet. */
export async function playWithSound(video: HTMLVideoElement): Promise<void> {
  try {
    video.muted = areVideosMuted.value
    await video.play()
  }
  catch (error) {
    if (!(error instanceof DOMException) || error.name !== 'NotAllowedError')
      return
    areVideosMuted.value = video.muted = true
    window.addEventListener('pointerup', () => areVideosMuted.value = false, { once: true })
    await video.play().catch(() => {})
  }
}
