import table from '@/wire/routes.json'

export interface PageRoute {
  /** The page's path without a leading slash, such as "pages/index/index" */
  path: string
  title: string | null
  /** Index of the page in the tab bar; undefined if the page isn't a tab */
  tab?: number
  /** Whether the page below remains visible, as behind a sheet */
  transparent?: boolean
  enters?: 'fade' | 'slide'
  /** False if the page as a whole doesn't scroll, because it contains its own scrolling element */
  scrolls?: boolean
  pullDown?: boolean
  /** Whether the page shrinks when the keyboard opens, instead of moving up */
  keyboardResize?: boolean
  lightText?: boolean
  /** Whether the page was meant to have the phone's title bar. Not used, because pages bring their own. */
  systemBar?: boolean
  native?: boolean
}

export const routes = table as PageRoute[]

export const ENTRY_PAGE = '/pages/index/index'
export const WELCOME_PAGE = '/pages/auth/login_arr'

/** The page that runs mini-programs isn't in `routes.json`, because each mini-program brings its own title. */
const MINI_PROGRAM: PageRoute = { path: 'pages/mini_program/index', title: '' }

/** A page with samples of all shared components, excluded from production builds */
export const SAMPLES_ROUTE: PageRoute = { path: 'pages/samples', title: '组件样例' }
const hasSamples = import.meta.env.MODE !== 'production'

const byPath = new Map([...routes, MINI_PROGRAM, ...hasSamples ? [SAMPLES_ROUTE] : []].map(route => [route.path, route]))

/** Finds a route by its path, with or without the leading slash. */
export function findRoute(path: string): PageRoute | undefined {
  return byPath.get(path.replace(/^\//, ''))
}
