import type { LoadFile } from './pageFiles'
import { fileOf } from './frame/stack/fileOf'
import { ENTRY_PAGE } from './frame/stack/routes'
import FirstPage from './pages/index/index.vue'

/**
 * Nearly every start shows the entry page: it comes with the script, and stands in the first frame. The list of all
 * others comes with the first of them. A route whose page isn't built opens a plain one with its title.
 */
export async function findPage(path: string): ReturnType<LoadFile> {
  if (`/${path}` === ENTRY_PAGE)
    return { default: FirstPage }
  const { pageFiles } = await import('./pageFiles')
  const load = pageFiles[`./${fileOf(path)}`] ?? (() => import('./pages/PlainPage.vue'))
  return load()
}
