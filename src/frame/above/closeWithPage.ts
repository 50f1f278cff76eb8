import type { OpenPage } from '../stack/stack'

/**
 * Makes the back key close something that fills the screen above a page, such as a picture, and closes it together with
 * that page. Call the returned function once it has closed.
 */
export function closeWithPage({ backGuards, hooks }: OpenPage, close: () => void): () => void {
  const onBack = () => {
    close()
    return false
  }
  backGuards.push(onBack)
  hooks.unload.add(close)
  return () => {
    backGuards.splice(backGuards.indexOf(onBack), 1)
    hooks.unload.delete(close)
  }
}
