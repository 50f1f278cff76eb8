import type { InjectionKey, Ref } from 'vue'
import type { Query } from './stack/address'
import type { BackHandler, Hook, OpenPage } from './stack/stack'
import { inject, onScopeDispose } from 'vue'
import { untilOnTop } from './fromHere'
import { back, inFront, isDrawn, mayLeave, run, topPage } from './stack/stack'

export const pageKey: InjectionKey<OpenPage> = Symbol('page')
/** What scrolls the page */
export const scrollerKey: InjectionKey<Ref<HTMLElement | undefined>> = Symbol('scroller')

/** What a page is opened with, and its life. Parts of a page may ask for it too; what they registered ends with them. */
export function usePage<Handover = unknown, Answer = unknown>() {
  const page = inject(pageKey)
  if (!page)
    throw new Error('usePage belongs into the setup of a page or of a part of one')
  const scroller = inject(scrollerKey, undefined)

  const on = (hook: Hook) => (listener: () => unknown) => {
    page.hooks[hook].add(listener)
    if (hook !== 'unload')
      onScopeDispose(() => page.hooks[hook].delete(listener))
    const late = (hook === 'show' && page.shown) || (hook === 'ready' && page.ready)
    if (late)
      run(page, hook, [listener])
  }

  const timers = new Set<ReturnType<typeof setTimeout>>()
  let ended = false
  onScopeDispose(() => {
    ended = true
    timers.forEach(clearTimeout)
  })

  function after(ms: number, work: () => unknown) {
    if (ended)
      return () => {}
    const timer = setTimeout(() => {
      timers.delete(timer)
      work()
    }, ms)
    timers.add(timer)
    return () => clearTimeout(timer)
  }

  const isTop = () => topPage() === page
  const untilTop = () => untilOnTop(page)
  /** Covered by another page, this one closes when it would show again. */
  async function close() {
    if (!isTop())
      await untilTop()
    // Of two that have waited the first has closed it: the other mustn't close the page below.
    if (isTop())
      back()
  }

  return {
    query: page.query as Query,
    handover: page.handover as Handover | undefined,
    byLink: page.byLink,
    /** Each time that the page comes to the top or the app to the front, the first time too. */
    onShow: on('show'),
    onHide: on('hide'),
    onReady: on('ready'),
    onUnload: on('unload'),
    onReachBottom: on('reachBottom'),
    onPullDown: on('pullDown'),
    /** Asked before the user's step back; answering false keeps the page. */
    onBack(handler: BackHandler) {
      page.backHandlers.push(handler)
      onScopeDispose(() => page.backHandlers.splice(page.backHandlers.indexOf(handler), 1))
    },
    /** A timer that ends with the page, and doesn't begin after it. */
    after,
    /** Repeats until the page ends. */
    every(ms: number, work: () => unknown) {
      const timer = setInterval(work, ms)
      onScopeDispose(() => clearInterval(timer))
      return () => clearInterval(timer)
    },
    isTop,
    /** Waits until nothing covers the page any more. False once the user has left it. */
    untilTop,
    /** Scrolls to its beginning. */
    toTop: (behavior?: ScrollBehavior) => scroller?.value?.scrollTo({ top: 0, behavior }),
    /** The user sees it, if only through another one. */
    isSeen: () => inFront.value && isDrawn(page),
    close: () => void close(),
    /** Goes back as the back key does: what is open or written on the page has a say in it. */
    leave() {
      if (isTop() && mayLeave())
        back()
    },
    /** Hands a value to the page that asked, and goes back. */
    answer(value: Answer) {
      page.answer?.(value)
      close()
    },
    refresh: () => run(page, 'pullDown'),
  }
}
