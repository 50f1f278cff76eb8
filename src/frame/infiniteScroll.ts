import type { Ref } from 'vue'
import { watch } from 'vue'
import { observeContentSize } from './observeContentSize'

/**
 * Loads more while less than one screen of a scrolling list is left, also if the list is shorter than its box:
 * `useInfiniteScroll(useTemplateRef('list'), people.loadMore)`
 * After a failure, `retries` is true only when the user scrolls, so that requests aren't repeated endlessly.
 */
export function useInfiniteScroll(box: Readonly<Ref<HTMLElement | null>>, loadMore: (retries: boolean) => unknown): void {
  function loadIfNearEnd(retries: boolean): void {
    const { scrollTop, clientHeight, scrollHeight } = box.value!
    if (scrollHeight - scrollTop - clientHeight < clientHeight)
      loadMore(retries)
  }
  const onScroll = () => loadIfNearEnd(true)

  watch(box, (element, _, onCleanup) => {
    if (!element)
      return
    element.addEventListener('scroll', onScroll, { passive: true })
    const stop = observeContentSize(element, () => box.value && loadIfNearEnd(false))
    onCleanup(() => {
      element.removeEventListener('scroll', onScroll)
      stop()
    })
  }, { immediate: true, flush: 'post' })
}
