import type { Component } from 'vue'
import type { PageRoute } from './routes'
import { h } from 'vue'

type FindPage = (path: string) => Promise<{ default: Component }>
let findPage: FindPage

/** The pages stand above the frame: who starts the app says where they are. */
export function providePages(find: FindPage): void {
  findPage = find
}

async function fetchPage(route: PageRoute): Promise<Component> {
  const { default: page } = await findPage(route.path)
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
