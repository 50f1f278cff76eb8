import type { InjectionKey, Ref } from 'vue'
import type { BackGuard, Hook, OpenPage } from './stack/stack'
import type { Query } from './stack/urls'
import { inject, onScopeDispose } from 'vue'
import { activePage, back, backGuardsAllowClosing, isAppInFront, isPageVisible, runPageHook, topPage } from './stack/stack'
import { waitUntilOnTop as waitUntilPageOnTop } from './stillOnPageCheck'

export const pageKey: InjectionKey<OpenPage> = Symbol('page')
/** Provides the page's scrolling element to the components of a page. */
export const scrollerKey: InjectionKey<Ref<HTMLElement | undefined>> = Symbol('scroller')

/**
 * Gives a page, or a component of it, access to the page's parameters, hooks and timers. When the component is
 * unmounted, its listeners (except for `onUnload`) and timers are removed.
 */
export function usePage<Handover = unknown, Answer = unknown>() {
  const page = inject(pageKey)
  if (!page)
    throw new Error('usePage belongs into the setup of a page or of a part of one')
  const scroller = inject(scrollerKey, undefined)

  const on = (hook: Hook) => (listener: () => unknown) => {
    page.hooks[hook].add(listener)
    if (hook !== 'unload')
      onScopeDispose(() => page.hooks[hook].delete(listener))
    const hasHappened = (hook === 'show' && page.isShown) || (hook === 'ready' && page.ready)
    if (hasHappened)
      runPageHook(page, hook, [listener])
  }

  const timers = new Set<ReturnType<typeof setTimeout>>()
  let ended = false
  onScopeDispose(() => {
    ended = true
    timers.forEach(clearTimeout)
  })

  function after(ms: number, callback: () => unknown) {
    if (ended)
      return () => {}
    const timer = setTimeout(() => {
      timers.delete(timer)
      callback()
    }, ms)
    timers.add(timer)
    return () => clearTimeout(timer)
  }

  const isTop = () => topPage() === page
  const waitUntilOnTop = () => waitUntilPageOnTop(page)
  /** Closes this page. If another page covers this one, waits until this one is on top again. */
  async function close() {
    if (!isTop())
      await waitUntilOnTop()
    // A second `close()` may have closed this page during the wait; `back` would then close the page below.
    if (isTop())
      back()
  }

  /**
   * Returns a result to the page that called `openPageForResult`, and closes this one. If another page, such as a call,
   * covers this one, waits until this one is on top again: what the result starts, such as a loading mask, would appear
   * above the other page.
   */
  const returnResult = async (value: Answer) => {
    if (!isTop() && !await waitUntilOnTop())
      return
    page.onResult?.(value)
    close()
  }

  return {
    query: page.query as Query,
    handover: page.handover as Handover | undefined,
    byLink: page.byLink,
    /**
     * Runs each time the page gets on top, which includes its opening, and each time the app comes to the front with
     * this page on top.
     */
    onShow: on('show'),
    onHide: on('hide'),
    onReady: on('ready'),
    onUnload: on('unload'),
    onReachBottom: on('reachBottom'),
    onPullDown: on('pullDown'),
    /** Runs before the user goes back from this page; returning false keeps the page open. */
    onBack(guard: BackGuard) {
      page.backGuards.push(guard)
      onScopeDispose(() => page.backGuards.splice(page.backGuards.indexOf(guard), 1))
    },
    /** Like `setTimeout`, but cleared when the calling component is unmounted. Returns the function that cancels it. */
    after,
    /** Like `setInterval`, but cleared when the calling component is unmounted. Returns the function that stops it. */
    every(ms: number, work: () => unknown) {
      const timer = setInterval(work, ms)
      onScopeDispose(() => clearInterval(timer))
      return () => clearInterval(timer)
    },
    isTop,
    /** Waits until no other page covers this one. Returns false if this page was closed meanwhile. */
    waitUntilOnTop,
    scrollToTop: (behavior?: ScrollBehavior) => scroller?.value?.scrollTo({ top: 0, behavior }),
    /** Whether the user can see the page, possibly through a transparent one */
    isVisible: () => isAppInFront.value && !!activePage() && isPageVisible(page),
    close: () => void close(),
    /** Does the same as the back key: closes an open menu of the page, asks about unsaved input, or closes the page. */
    goBack() {
      if (isTop() && backGuardsAllowClosing())
        back()
    },
    returnResult: (value: Answer) => void returnResult(value),
    refresh: () => runPageHook(page, 'pullDown'),
  }
}
