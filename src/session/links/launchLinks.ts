import { onAppEvent } from '@/frame/appEvents'
import { readLaunchLink } from '@/frame/outside/launchLink'
import { waitUntilReady } from '../sessionState'

/** Opens links that launch the app once the user is signed in. Only the latest link is opened. */
export function openLaunchLinks(): void {
  let latestLink = ''
  let openingLink = ''
  onAppEvent('launchLink', async (text) => {
    // Phones deliver the link that starts the app twice.
    if (text === openingLink)
      return
    latestLink = text
    await waitUntilReady()
    if (latestLink !== text)
      return
    latestLink = ''
    const link = readLaunchLink(text)
    if (!link)
      return
    openingLink = text
    try {
      // Loaded on demand to keep the first screen fast
      const { get_applyGroup } = await import('./links')
      await get_applyGroup(link)
    }
    finally {
      if (openingLink === text)
        openingLink = ''
    }
  })
}
