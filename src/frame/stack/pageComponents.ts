import type { Component } from 'vue'
import type { PageRoute } from './routes'
import { h } from 'vue'

type FindPage = (path: string) => Promise<{ default: Component }>
let findPage: FindPage

/** Sets the function that imports the file of a page, because this folder must not import pages itself. */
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

const loadedComponents = new Map<PageRoute, Component>()

/** Returns the component of a page if it was loaded before, so that the page can be displayed immediately. */
export const getLoadedPageComponent = (route: PageRoute): Component | undefined => loadedComponents.get(route)

export async function loadPageComponent(route: PageRoute): Promise<Component> {
  const page = loadedComponents.get(route) ?? await fetchPage(route)
  loadedComponents.set(route, page)
  return page
}
