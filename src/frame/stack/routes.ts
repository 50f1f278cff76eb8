import table from '@/wire/routes.json'

export interface PageRoute {
  /** Such as "pages/index/index", without a leading slash */
  path: string
  title: string | null
  /** Index in the tab bar */
  tab?: number
  /** The page below remains visible. */
  transparent?: boolean
  enters?: 'fade' | 'slide'
  /** False if the page itself doesn't scroll */
  scrolls?: boolean
  pullDown?: boolean
  /** Whether the page shrinks above the keyboard instead of moving up */
  keyboardResize?: boolean
  lightText?: boolean
  /** Whether the frame shows a title bar */
  systemBar?: boolean
  native?: boolean
}

export const routes = table as PageRoute[]

export const ENTRY_PAGE = '/pages/index/index'
export const WELCOME_PAGE = '/pages/auth/login_arr'

/** Mini-programs have no entry in the table, because each brings its own title. */
const MINI_PROGRAM: PageRoute = { path: 'pages/mini_program/index', title: '' }

/** A page with samples of all shared components, excluded from production builds */
export const SAMPLES_ROUTE: PageRoute = { path: 'pages/samples', title: '组件样例' }
const hasSamples = import.meta.env.MODE !== 'production'

const byPath = new Map([...routes, MINI_PROGRAM, ...hasSamples ? [SAMPLES_ROUTE] : []].map(route => [route.path, route]))

/** Finds a route by its path, with or without the leading slash. */
export function findRoute(path: string): PageRoute | undefined {
  return byPath.get(path.replace(/^\//, ''))
}
