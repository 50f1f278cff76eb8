import type { Component } from 'vue'
import type { PageRoute } from './routes'
import { h } from 'vue'

type FindPage = (path: string) => Promise<{ default: Component }>
let findPage: FindPage

/** Sets the function that loads pages, which this folder can't import itself. */
export function setPageLoader(find: FindPage): void {
  findPage = find
}

async function fetchPage(route: PageRoute): Promise<Component> {
  const { default: page } = await findPage(route.path)
  if (!route.pullDown || route.scrolls === false)
    return page
  const { default: RefreshablePage } = await import('./RefreshablePage.vue')
  return () => h(RefreshablePage, () => h(page))
}

const loaded = new Map<PageRoute, Component>()

/** Returns a page that was loaded before, so that it can be shown immediately. */
export const getLoadedPage = (route: PageRoute): Component | undefined => loaded.get(route)

export async function loadPage(route: PageRoute): Promise<Component> {
  const page = loaded.get(route) ?? await fetchPage(route)
  loaded.set(route, page)
  return page
}
