import type { LoadFile } from './pageFiles'
import { pageFileOf } from './frame/stack/pageFile'
import { ENTRY_PAGE } from './frame/stack/routes'
import FirstPage from './pages/index/index.vue'

/**
 * Loads a page's component. The entry page is part of the main script, because most starts show it; all others are
 * loaded on demand. Routes without a file open a placeholder.
 */
export async function findPage(path: string): ReturnType<LoadFile> {
  if (`/${path}` === ENTRY_PAGE)
    return { default: FirstPage }
  const { pageFiles } = await import('./pageFiles')
  const load = pageFiles[`./${pageFileOf(path)}`] ?? (() => import('./pages/UnfinishedPage.vue'))
  return load()
}
