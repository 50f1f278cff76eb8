import type { PageParams, Query } from './address'
import type { PageRoute } from './routes'
import { computed, shallowReactive, shallowRef } from 'vue'
import { get_page_url, get_url_obj } from './address'
import { ENTRY_PAGE, findRoute } from './routes'

export type Hook = 'show' | 'hide' | 'ready' | 'unload' | 'reachBottom' | 'pullDown'
/** False keeps the page. The arrow in the title is the one step back that can't be meant for anything else. */
export type BackHandler = (byArrow: boolean) => boolean | void

export interface OpenPage {
  key: number
  route: PageRoute
  /** The address that it was opened with */
  url: string
  query: Query
  /** What the page that opened it handed over in memory */
  handover?: unknown
  /** Takes the answer to the page that asked */
  answer?: (value: unknown) => void
  /** The address bar led here, where any page of the web may lead: nobody has tapped for it. */
  byLink?: boolean
  hooks: Record<Hook, Set<() => unknown>>
  backHandlers: BackHandler[]
  /** Its component stands */
  ready: boolean
  /** The page is on top and the app in front */
  shown: boolean
  /** How often the back key has ended a wait on it */
  endedWaits: number
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

export interface NavigationRequest {
  method: Navigation
  /** Where to; missing when pages only close */
  url?: string
}

export interface OpenOptions {
  params?: PageParams
  handover?: unknown
  answer?: (value: unknown) => void
  byLink?: boolean
}

/** The open pages, bottom first. Tabs that were left stay alive beside them. */
export const pages = shallowReactive<OpenPage[]>([])
export const sleepingTabs = shallowReactive<OpenPage[]>([])
export const inFront = shallowRef(true)

const lowestDrawn = computed(() => {
  let lowest = pages.length - 1
  while (lowest > 0 && pages[lowest].route.transparent)
    lowest--
  return lowest
})

/** The top page is drawn, and those that shine through the see-through ones above them. */
export const isDrawn = (page: OpenPage): boolean => pages.indexOf(page) >= Math.max(0, lowestDrawn.value)

let lastKey = 0
let interceptor: (request: NavigationRequest) => boolean = () => true

/** Asked before every navigation; false cancels it. */
export function interceptNavigation(ask: (request: NavigationRequest) => boolean): void {
  interceptor = ask
}

export function topPage(): OpenPage | undefined {
  return pages.at(-1)
}

export function run(page: OpenPage, hook: Hook, listeners = [...page.hooks[hook]]): Promise<unknown> {
  return Promise.all(listeners.map(async (listener) => {
    try {
      await listener()
    }
    catch (error) {
      // The user has already read why a request failed.
      if (!(error instanceof Error) || error.name !== 'ApiError')
        console.error(page.route.path, hook, error)
    }
  }))
}

/** Exactly one page is shown at a time: the top one, while the app is in front. */
export function settle(): void {
  const top = inFront.value ? topPage() : undefined
  for (const page of [...sleepingTabs, ...pages]) {
    if (page.shown && page !== top) {
      page.shown = false
      run(page, 'hide')
    }
  }
  if (top?.ready && !top.shown) {
    top.shown = true
    run(top, 'show')
  }
}

/** The page's component has been loaded and drawn: from now on the page can be shown. */
export function becomeReady(page: OpenPage): void {
  page.ready = true
  settle()
  run(page, 'ready')
}

export function setInFront(front: boolean): void {
  inFront.value = front
  settle()
}

function open(route: PageRoute, url: string, options: OpenOptions): OpenPage {
  return {
    key: ++lastKey,
    route,
    url,
    query: url.includes('?') ? get_url_obj(url.slice(url.indexOf('?'))) : {},
    handover: options.handover,
    answer: options.answer,
    byLink: options.byLink,
    hooks: { show: new Set(), hide: new Set(), ready: new Set(), unload: new Set(), reachBottom: new Set(), pullDown: new Set() },
    backHandlers: [],
    ready: false,
    shown: false,
    endedWaits: 0,
  }
}

function close(closing: OpenPage[]): void {
  for (const page of closing.reverse()) {
    if (page.shown) {
      page.shown = false
      run(page, 'hide')
    }
    run(page, 'unload')
    page.answer?.(undefined)
  }
}

/** Opens the page, or answers false and leaves everything as it is. */
export function navigate(method: Exclude<Navigation, 'navigateBack'>, address: string, options: OpenOptions = {}): boolean {
  const url = get_page_url(address.startsWith('/') ? address : `/${address}`, options.params)
  const route = findRoute(url.split('?')[0])
  const fits = method === 'reLaunch' || (method === 'switchTab') === (route?.tab !== undefined)
  if (!route || !fits) {
    console.debug('no such page', method, url.split('?')[0])
    return false
  }
  if (!interceptor({ method, url }))
    return false

  if (method === 'switchTab') {
    showTab(route, url)
  }
  else {
    const page = open(route, url, options)
    if (method === 'navigateTo') {
      pages.push(page)
    }
    else if (method === 'redirectTo') {
      const replaced = pages.splice(-1, 1, page)
      close(replaced)
    }
    else {
      const closing = [...sleepingTabs.splice(0), ...pages.splice(0, pages.length, page)]
      close(closing)
    }
  }
  settle()
  return true
}

/** Every page that isn't a tab closes; the tabs stay alive. */
function showTab(route: PageRoute, url: string): void {
  const living = [...sleepingTabs, ...pages.filter(page => page.route.tab !== undefined)]
  const closing = pages.filter(page => page.route.tab === undefined)
  const tab = living.find(page => page.route === route) ?? open(route, url, {})
  pages.splice(0, pages.length, tab)
  sleepingTabs.splice(0, sleepingTabs.length, ...living.filter(page => page !== tab))
  close(closing)
}

/** Closes pages from the top; the lowest one stays. */
export function back(steps = 1): boolean {
  const closing = Math.min(steps, pages.length - 1)
  if (closing < 1 || !interceptor({ method: 'navigateBack' }))
    return false
  close(pages.splice(-closing))
  settle()
  return true
}

/** Closes one page wherever it stands; those above it stay open, and the lowest one always does. */
export function closePage(page: OpenPage): void {
  const place = pages.indexOf(page)
  if (place < 1)
    return
  close(pages.splice(place, 1))
  settle()
}

/** The back key, the browser's back button and the arrow in the title ask the page first; it may refuse. */
export function mayLeave(byArrow = false): boolean {
  const top = topPage()
  return !top || [...top.backHandlers].reverse().every(handler => handler(byArrow) !== false)
}

/** What the app opens with: a tab, or the page that the address names with `below` under it. */
export function openFirst(url: string, below = ENTRY_PAGE): void {
  const route = findRoute(url.split('?')[0])
  const isTab = route?.tab !== undefined
  const first = isTab ? url : route ? below : ENTRY_PAGE
  pages.push(open(findRoute(first.split('?')[0])!, first, {}))
  if (route && !isTab && route !== pages[0].route)
    pages.push(open(route, url, { byLink: true }))
}
