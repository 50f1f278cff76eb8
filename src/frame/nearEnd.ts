import type { Ref } from 'vue'
import { watch } from 'vue'
import { onGrowth } from './growth'

/**
 * For a list that scrolls by itself, in a sheet or beside other parts of its page: `useNearEnd(useTemplateRef('list'), people.more)`.
 * Asks for the next ones while less than a screen of it is left, also when the box is larger than the list.
 * What failed isn't asked for again before the user scrolls: then `retries` is true.
 */
export function useNearEnd(box: Readonly<Ref<HTMLElement | null>>, more: (retries: boolean) => unknown): void {
  function look(retries: boolean): void {
    const { scrollTop, clientHeight, scrollHeight } = box.value!
    if (scrollHeight - scrollTop - clientHeight < clientHeight)
      more(retries)
  }
  const scrolled = () => look(true)

  watch(box, (element, _, onCleanup) => {
    if (!element)
      return
    element.addEventListener('scroll', scrolled, { passive: true })
    const stop = onGrowth(element, () => box.value && look(false))
    onCleanup(() => {
      element.removeEventListener('scroll', scrolled)
      stop()
    })
  }, { immediate: true, flush: 'post' })
}
