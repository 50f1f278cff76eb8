import type { Component } from 'vue'
import { h } from 'vue'
import table from './routes.json'

export interface PageRoute {
  /** "pages/…", without a leading slash */
  path: string
  title: string | null
  /** Who builds the page; a route whose page isn't there opens a plain one. */
  subsystem: number
  /** Place in the tab bar */
  tab?: number
  /** The page below stays visible behind this one. */
  transparent?: boolean
  enters?: 'fade' | 'slide'
  /** false: the page as a whole doesn't scroll */
  scrolls?: boolean
  pullDown?: boolean
  /** With the keyboard open the page shrinks; others are pushed up. */
  keyboardResize?: boolean
  lightText?: boolean
  /** The frame draws a title bar above the page. */
  systemBar?: boolean
  native?: boolean
}

export const routes = table as PageRoute[]

export const ENTRY_PAGE = '/pages/index/index'
export const WELCOME_PAGE = '/pages/auth/login_arr'

/** Services of the brand that run as programs of their own; no entry of the table, since each brings its title along. */
const MINI_PROGRAM: PageRoute = { path: 'pages/mini_program/index', title: '', subsystem: 1 }

/** Builders see every shared part here. The app that people get doesn't hold it. */
export const SAMPLES: PageRoute = { path: 'pages/samples', title: '组件样例', subsystem: 1 }
const hasSamples = import.meta.env.MODE !== 'production'

const byPath = new Map([...routes, MINI_PROGRAM, ...hasSamples ? [SAMPLES] : []].map(route => [route.path, route]))

/** A route is found with or without its leading slash. */
export function findRoute(path: string): PageRoute | undefined {
  return byPath.get(path.replace(/^\//, ''))
}

/** A page's file begins with a small letter, the parts beside it with a capital one. */
const files = import.meta.glob<{ default: Component }>('../pages/**/[a-z]*.vue')

async function fetchPage(route: PageRoute): Promise<Component> {
  if (hasSamples && route === SAMPLES)
    return (await import('../samples/SamplesPage.vue')).default
  const load = files[`../pages/${route.path.replace(/^pages\//, '')}.vue`] ?? (() => import('../pages/PlainPage.vue'))
  const { default: page } = await load()
  if (!route.pullDown || route.scrolls === false)
    return page
  const { default: PulledPage } = await import('./PulledPage.vue')
  return () => h(PulledPage, () => h(page))
}

const loaded = new Map<PageRoute, Component>()

/** The page, when it has been loaded before: then it stands in the first frame. */
export const loadedPage = (route: PageRoute): Component | undefined => loaded.get(route)

export async function loadPage(route: PageRoute): Promise<Component> {
  const page = loaded.get(route) ?? await fetchPage(route)
  loaded.set(route, page)
  return page
}
