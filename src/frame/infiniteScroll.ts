import type { Ref } from 'vue'
import { watch } from 'vue'
import { observeContentSize } from './observeContentSize'

/**
 * Loads more of a list with its own scroller while less than one screen of the list is left, also if the list is
 * shorter than its box: `useInfiniteScroll(useTemplateRef('list'), people.loadMore)`
 *
 * `retries` is true if the user has scrolled. Otherwise `loadMore` must not repeat a failed request, because it would
 * do so endlessly.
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
