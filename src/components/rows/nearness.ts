import type { Ref } from 'vue'
import { computed, onMounted, onUnmounted, ref } from 'vue'

/**
 * Whether a stretch of a long list is near the screen. `room` holds its place while nothing of it is drawn:
 * its last height, as a style. With a guess of that height it isn't drawn before it comes near.
 */
export function useNearness(part: Readonly<Ref<HTMLElement | null>>, guess = 0) {
  const near = ref(!guess)
  const height = ref(guess)
  let observer: IntersectionObserver | undefined

  onMounted(() => {
    observer = new IntersectionObserver((entries) => {
      const { isIntersecting, boundingClientRect } = entries.at(-1)!
      if (!isIntersecting && near.value)
        height.value = boundingClientRect.height
      near.value = isIntersecting
    }, { root: part.value!.closest('[data-scroller]'), rootMargin: '200% 0px' })
    observer.observe(part.value!)
  })
  onUnmounted(() => observer?.disconnect())

  return { near, room: computed(() => near.value ? undefined : { height: `${height.value}px` }) }
}
