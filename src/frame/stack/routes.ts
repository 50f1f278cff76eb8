import table from '@/wire/routes.json'

export interface PageRoute {
  /** "pages/…", without a leading slash */
  path: string
  title: string | null
  /** Who builds the page; a route whose page isn't there opens a plain one. */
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
const MINI_PROGRAM: PageRoute = { path: 'pages/mini_program/index', title: '' }

/** Builders see every shared part here. The app that people get doesn't hold it. */
export const SAMPLES: PageRoute = { path: 'pages/samples', title: '组件样例' }
const hasSamples = import.meta.env.MODE !== 'production'

const byPath = new Map([...routes, MINI_PROGRAM, ...hasSamples ? [SAMPLES] : []].map(route => [route.path, route]))

/** A route is found with or without its leading slash. */
export function findRoute(path: string): PageRoute | undefined {
  return byPath.get(path.replace(/^\//, ''))
}
