import { ref } from 'vue'

/** Browsers let a page sound only after the first touch; from then on videos do. */
export const muted = ref(false)

/** Plays at once, without a sound where none is allowed yet. */
export async function playAloud(video: HTMLVideoElement): Promise<void> {
  try {
    video.muted = muted.value
    await video.play()
  }
  catch (error) {
    if (!(error instanceof DOMException) || error.name !== 'NotAllowedError')
      return
    muted.value = video.muted = true
    window.addEventListener('pointerup', () => muted.value = false, { once: true })
    await video.play().catch(() => {})
  }
}
