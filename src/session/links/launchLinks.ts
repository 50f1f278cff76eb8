import { onAppEvent } from '@/frame/appEvents'
import { parseLaunchLinkJson } from '@/frame/outside/launchLink'
import { waitUntilSessionReady } from '../sessionState'

/**
 * Listens for links that open the app from outside, and opens their target once a user is signed in. If several arrive
 * before, only the latest is opened.
 */
export function openLaunchLinks(): void {
  let latestLink = ''
  let openingLink = ''
  onAppEvent('launchLink', async (text) => {
    // Ignores a link that is being opened already, because some phones report the same link twice.
    if (text === openingLink)
      return
    latestLink = text
    await waitUntilSessionReady()
    if (latestLink !== text)
      return
    latestLink = ''
    const link = parseLaunchLinkJson(text)
    if (!link)
      return
    openingLink = text
    try {
      // `links.ts` is loaded only when a link arrives, to keep the first screen fast.
      const { get_applyGroup } = await import('./links')
      await get_applyGroup(link)
    }
    finally {
      if (openingLink === text)
        openingLink = ''
    }
  })
}
