import type { LoadFile } from './pageFiles'
import { pageFileOf } from './frame/stack/pageFile'
import { ENTRY_PAGE } from './frame/stack/routes'
import FirstPage from './pages/index/index.vue'

/**
 * Returns a page's component. The entry page is part of the main script, because most starts show it; all others are
 * loaded on demand. Routes without a file get a placeholder.
 */
export async function importPageFile(path: string): ReturnType<LoadFile> {
  if (`/${path}` === ENTRY_PAGE)
    return { default: FirstPage }
  const { pageFiles } = await import('./pageFiles')
  const loadFile = pageFiles[`./${pageFileOf(path)}`] ?? (() => import('./pages/UnfinishedPage.vue'))
  return loadFile()
}
