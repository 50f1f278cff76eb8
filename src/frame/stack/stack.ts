import type { PageRoute } from './routes'
import type { PageParams, Query } from './urls'
import { computed, shallowReactive, shallowRef } from 'vue'
import { ENTRY_PAGE, findRoute } from './routes'
import { get_page_url, get_url_obj } from './urls'

export type Hook = 'show' | 'hide' | 'ready' | 'unload' | 'reachBottom' | 'pullDown'
/** Returning false keeps the page open. `byArrow` is true for the arrow in the title, which always means leaving the page. */
export type BackHandler = (byArrow: boolean) => boolean | void

export interface OpenPage {
  key: number
  route: PageRoute
  /** The URL with which it was opened */
  url: string
  query: Query
  /** An object passed by the opening page */
  handover?: unknown
  /** Passes the result to the opening page */
  onResult?: (value: unknown) => void
  /** Whether the page was opened by a URL in the address bar, which any website can link to, instead of a tap */
  byLink?: boolean
  hooks: Record<Hook, Set<() => unknown>>
  backHandlers: BackHandler[]
  /** Whether the component has been mounted */
  ready: boolean
  /** Whether the page is on top and the app in front */
  isShown: boolean
  /** How many loading tasks the user has cancelled on this page */
  cancelledWaits: number
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

export interface NavigationRequest {
  method: Navigation
  /** The target; undefined when going back */
  url?: string
}

export interface OpenOptions {
  params?: PageParams
  handover?: unknown
  onResult?: (value: unknown) => void
  byLink?: boolean
}

/** The open pages, lowest first. Tabs in the background are in `inactiveTabs`. */
export const pages = shallowReactive<OpenPage[]>([])
export const inactiveTabs = shallowReactive<OpenPage[]>([])
export const isAppInFront = shallowRef(true)

const lowestVisible = computed(() => {
  let lowest = pages.length - 1
  while (lowest > 0 && pages[lowest].route.transparent)
    lowest--
  return lowest
})

/** Whether the page is visible: on top, or behind transparent pages */
export const isPageVisible = (page: OpenPage): boolean => pages.indexOf(page) >= Math.max(0, lowestVisible.value)

let lastKey = 0
let interceptor: (request: NavigationRequest) => boolean = () => true

/** Sets a guard that is called before every navigation; returning false cancels it. */
export function setNavigationGuard(guard: (request: NavigationRequest) => boolean): void {
  interceptor = guard
}

export function topPage(): OpenPage | undefined {
  return pages.at(-1)
}

export function runHook(page: OpenPage, hook: Hook, listeners = [...page.hooks[hook]]): Promise<unknown> {
  return Promise.all(listeners.map(async (listener) => {
    try {
      await listener()
    }
    catch (error) {
      // API errors have been shown to the user already.
      if (!(error instanceof Error) || error.name !== 'ApiError')
        console.error(page.route.path, hook, error)
    }
  }))
}

/** Runs the show and hide hooks, so that only the top page counts as shown while the app is in front. */
export function updateVisiblePage(): void {
  const top = isAppInFront.value ? topPage() : undefined
  for (const page of [...inactiveTabs, ...pages]) {
    if (page.isShown && page !== top) {
      page.isShown = false
      runHook(page, 'hide')
    }
  }
  if (top?.ready && !top.isShown) {
    top.isShown = true
    runHook(top, 'show')
  }
}

/** Marks a page as mounted, so that its hooks can run. */
export function markPageReady(page: OpenPage): void {
  page.ready = true
  updateVisiblePage()
  runHook(page, 'ready')
}

export function setAppInFront(front: boolean): void {
  isAppInFront.value = front
  updateVisiblePage()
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
    backHandlers: [],
    ready: false,
    isShown: false,
    cancelledWaits: 0,
  }
}

function endPages(closing: OpenPage[]): void {
  for (const page of closing.reverse()) {
    if (page.isShown) {
      page.isShown = false
      runHook(page, 'hide')
    }
    runHook(page, 'unload')
    page.onResult?.(undefined)
  }
}

/** Opens a page. Returns false if the page doesn't exist or a guard has cancelled the navigation. */
export function navigate(method: Exclude<Navigation, 'navigateBack'>, address: string, options: OpenOptions = {}): boolean {
  const url = get_page_url(address.startsWith('/') ? address : `/${address}`, options.params)
  const route = findRoute(url.split('?')[0])
  const isAllowed = method === 'reLaunch' || (method === 'switchTab') === (route?.tab !== undefined)
  if (!route || !isAllowed) {
    console.debug('no such page', method, url.split('?')[0])
    return false
  }
  if (!interceptor({ method, url }))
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
  updateVisiblePage()
  return true
}

/** Switches to a tab and closes all pages that aren't tabs. */
function showTab(route: PageRoute, url: string): void {
  const tabs = [...inactiveTabs, ...pages.filter(page => page.route.tab !== undefined)]
  const closing = pages.filter(page => page.route.tab === undefined)
  const tab = tabs.find(page => page.route === route) ?? createPage(route, url, {})
  pages.splice(0, pages.length, tab)
  inactiveTabs.splice(0, inactiveTabs.length, ...tabs.filter(page => page !== tab))
  endPages(closing)
}

/** Closes the top pages, except the first one. */
export function back(steps = 1): boolean {
  const closing = Math.min(steps, pages.length - 1)
  if (closing < 1 || !interceptor({ method: 'navigateBack' }))
    return false
  endPages(pages.splice(-closing))
  updateVisiblePage()
  return true
}

/** Closes a page anywhere in the stack, except the first one. */
export function closePage(page: OpenPage): void {
  const index = pages.indexOf(page)
  if (index < 1)
    return
  endPages(pages.splice(index, 1))
  updateVisiblePage()
}

/** Runs the top page's back handlers. Returns false if one refuses to close the page. */
export function runBackHandlers(byArrow = false): boolean {
  const top = topPage()
  return !top || [...top.backHandlers].reverse().every(handler => handler(byArrow) !== false)
}

/** Opens the app's first pages: a tab, or the page in the URL with `below` under it. */
export function openInitialPages(url: string, below = ENTRY_PAGE): void {
  const route = findRoute(url.split('?')[0])
  const isTab = route?.tab !== undefined
  const first = isTab ? url : route ? below : ENTRY_PAGE
  pages.push(createPage(findRoute(first.split('?')[0])!, first, {}))
  if (route && !isTab && route !== pages[0].route)
    pages.push(createPage(route, url, { byLink: true }))
}
