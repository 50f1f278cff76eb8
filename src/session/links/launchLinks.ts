import { onNews } from '@/frame/news'
import { readLaunchLink } from '@/frame/outside/launchLink'
import { whenReady } from '../state'

/** A link that opens the app waits until somebody is signed in; a newer one takes its place. */
export function followLinks(): void {
  let newest = ''
  let opening = ''
  onNews('launchLink', async (text) => {
    // Phones bring the link that starts the app along twice.
    if (text === opening)
      return
    newest = text
    await whenReady()
    if (newest !== text)
      return
    newest = ''
    const link = readLaunchLink(text)
    if (!link)
      return
    opening = text
    try {
      // The first screen does without all that a link can open.
      const { get_applyGroup } = await import('./links')
      await get_applyGroup(link)
    }
    finally {
      if (opening === text)
        opening = ''
    }
  })
}
