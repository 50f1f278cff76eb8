import type { PageRoute } from './routes'
import type { PageParams, Query } from './urls'
import { computed, shallowReactive, shallowRef } from 'vue'
import { ENTRY_PAGE, findRoute } from './routes'
import { get_page_url, get_url_obj } from './urls'

export type Hook = 'show' | 'hide' | 'ready' | 'unload' | 'reachBottom' | 'pullDown'
/**
 * Runs before the user goes back from a page; returning false keeps the page open. `byArrow` is true if the user has
 * tapped the arrow in the title bar, which means leaving the page, not just closing a menu.
 */
export type BackGuard = (byArrow: boolean) => boolean | void

export interface OpenPage {
  key: number
  route: PageRoute
  /** The URL with which the page was opened */
  url: string
  query: Query
  /** Data from the page that opened this one, for what doesn't fit into the URL */
  handover?: unknown
  /**
   * Receives the result if the page was opened with `openPageForResult`, or undefined when the page closes without one.
   */
  onResult?: (value: unknown) => void
  /** Whether the page was opened by a URL in the address bar, which any website can link to, instead of a tap */
  byLink?: boolean
  hooks: Record<Hook, Set<() => unknown>>
  backGuards: BackGuard[]
  /** Whether the page's component has been loaded and mounted */
  ready: boolean
  /** Whether the page is on top and the app in front, so that its show hooks have run and its hide hooks haven't */
  isShown: boolean
  /**
   * The page's element, once the page is ready. What fills the screen, such as a picture, is placed in it, so that pages
   * that open later cover it.
   */
  element?: HTMLElement
  /** How many loading masks the user has cancelled on this page, so that `createStillOnPageCheck` notices it */
  cancelledWaits: number
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

export interface NavigationRequest {
  method: Navigation
  /** The URL of the page to open; undefined when going back */
  url?: string
}

export interface OpenOptions {
  params?: PageParams
  handover?: unknown
  onResult?: (value: unknown) => void
  byLink?: boolean
}

/**
 * The page stack, from the lowest page to the one on top. It contains only the selected tab; the others are in
 * `inactiveTabs`.
 */
export const pages = shallowReactive<OpenPage[]>([])
export const inactiveTabs = shallowReactive<OpenPage[]>([])
export const isAppInFront = shallowRef(true)

const lowestVisible = computed(() => {
  let lowest = pages.length - 1
  while (lowest > 0 && pages[lowest].route.transparent)
    lowest--
  return lowest
})

/** Whether a page is on top, or visible behind transparent pages */
export const isPageVisible = (page: OpenPage): boolean => pages.indexOf(page) >= Math.max(0, lowestVisible.value)

let lastKey = 0
let navigationGuard: (request: NavigationRequest) => boolean = () => true

/** Sets the function that is called before a page is opened and before going back; returning false cancels that. */
export function setNavigationGuard(guard: (request: NavigationRequest) => boolean): void {
  navigationGuard = guard
}

export function topPage(): OpenPage | undefined {
  return pages.at(-1)
}

const deactivatedPage = shallowRef<OpenPage>()
/** The page on top, unless it was deactivated */
export const activePage = (): OpenPage | undefined => topPage() === deactivatedPage.value ? undefined : topPage()

export function runPageHook(page: OpenPage, hook: Hook, listeners = [...page.hooks[hook]]): Promise<unknown> {
  return Promise.all(listeners.map(async (listener) => {
    try {
      await listener()
    }
    catch (error) {
      // Requests have already shown their errors to the user, so only log other ones.
      if (!(error instanceof Error) || error.name !== 'ApiError')
        console.error(page.route.path, hook, error)
    }
  }))
}

/**
 * When another page gets on top, or the app changes between front and background: runs the hide hooks of the page that
 * was displayed and the show hooks of the one that is displayed now.
 */
export function runShowAndHideHooks(): void {
  const top = isAppInFront.value ? activePage() : undefined
  for (const page of [...inactiveTabs, ...pages]) {
    if (page.isShown && page !== top) {
      page.isShown = false
      runPageHook(page, 'hide')
    }
  }
  if (top?.ready && !top.isShown) {
    top.isShown = true
    runPageHook(top, 'show')
  }
}

/**
 * Makes the top page a mere background, for example of the notice that its user was signed out: ends what it does only
 * while it is shown, such as recording, and hides its questions. Another page must replace it.
 */
export function deactivateTopPage(): void {
  deactivatedPage.value = topPage()
  runShowAndHideHooks()
}

/** Marks a page as mounted and runs its hooks for being shown and being ready. */
export function markReadyAndRunHooks(page: OpenPage, element?: HTMLElement): void {
  page.ready = true
  page.element = element
  runShowAndHideHooks()
  runPageHook(page, 'ready')
}

export function setIsAppInFront(isInFront: boolean): void {
  isAppInFront.value = isInFront
  runShowAndHideHooks()
}

function createPage(route: PageRoute, url: string, options: OpenOptions): OpenPage {
  return {
    key: ++lastKey,
    route,
    url,
    query: url.includes('?') ? get_url_obj(url.slice(url.indexOf('?'))) : {},
    handover: options.handover,
    onResult: options.onResult,
    byLink: options.byLink,
    hooks: { show: new Set(), hide: new Set(), ready: new Set(), unload: new Set(), reachBottom: new Set(), pullDown: new Set() },
    backGuards: [],
    ready: false,
    isShown: false,
    cancelledWaits: 0,
  }
}

function endPages(closing: OpenPage[]): void {
  for (const page of closing.reverse()) {
    if (page.isShown) {
      page.isShown = false
      runPageHook(page, 'hide')
    }
    runPageHook(page, 'unload')
    page.onResult?.(undefined)
  }
}

/**
 * Opens a page or switches to a tab. Returns false if the page doesn't exist, if `method` can't open it (tabs need
 * `switchTab` or `reLaunch`), or if the navigation guard has refused.
 */
export function navigate(method: Exclude<Navigation, 'navigateBack'>, address: string, options: OpenOptions = {}): boolean {
  const url = get_page_url(address.startsWith('/') ? address : `/${address}`, options.params)
  const route = findRoute(url.split('?')[0])
  const isAllowed = method === 'reLaunch' || (method === 'switchTab') === (route?.tab !== undefined)
  if (!route || !isAllowed) {
    console.debug('no such page', method, url.split('?')[0])
    return false
  }
  if (!navigationGuard({ method, url }))
    return false

  if (method === 'switchTab') {
    showTab(route, url)
  }
  else {
    const page = createPage(route, url, options)
    if (method === 'navigateTo') {
      pages.push(page)
    }
    else if (method === 'redirectTo') {
      const replaced = pages.splice(-1, 1, page)
      endPages(replaced)
    }
    else {
      const closing = [...inactiveTabs.splice(0), ...pages.splice(0, pages.length, page)]
      endPages(closing)
    }
  }
  runShowAndHideHooks()
  return true
}

/** Switches to a tab and closes all pages that aren't tabs. The other tabs stay loaded. */
function showTab(route: PageRoute, url: string): void {
  const tabs = [...inactiveTabs, ...pages.filter(page => page.route.tab !== undefined)]
  const closing = pages.filter(page => page.route.tab === undefined)
  const tab = tabs.find(page => page.route === route) ?? createPage(route, url, {})
  pages.splice(0, pages.length, tab)
  inactiveTabs.splice(0, inactiveTabs.length, ...tabs.filter(page => page !== tab))
  endPages(closing)
}

/** Closes the top `steps` pages of the stack, but never the first page. Returns false if none was closed. */
export function back(steps = 1): boolean {
  const closing = Math.min(steps, pages.length - 1)
  if (closing < 1 || !navigationGuard({ method: 'navigateBack' }))
    return false
  endPages(pages.splice(-closing))
  runShowAndHideHooks()
  return true
}

/** Closes a page, even if others cover it, but never the first page of the stack. */
export function removePageFromStack(page: OpenPage): void {
  const index = pages.indexOf(page)
  if (index < 1)
    return
  endPages(pages.splice(index, 1))
  runShowAndHideHooks()
}

/**
 * Runs the back guards of the top page, which may close a menu or ask the user. Returns false if one of them keeps the
 * page open; doesn't close the page itself.
 */
export function backGuardsAllowClosing(byArrow = false): boolean {
  const top = topPage()
  return !top || [...top.backGuards].reverse().every(guard => guard(byArrow) !== false)
}

/**
 * Opens the first pages at the start: the tab in `url`, or the page in `url` with `below` under it. If `url` leads to
 * no page, opens the chat tab.
 */
export function openInitialPages(url: string, below = ENTRY_PAGE): void {
  const route = findRoute(url.split('?')[0])
  const isTab = route?.tab !== undefined
  const first = isTab ? url : route ? below : ENTRY_PAGE
  pages.push(createPage(findRoute(first.split('?')[0])!, first, {}))
  if (route && !isTab && route !== pages[0].route)
    pages.push(createPage(route, url, { byLink: true }))
}
