import type { AdReward } from '@/wire/advertisement'
import { createApp } from 'vue'
import { reportAdStarted, reportAdWatched } from '@/api/advertisement'
import { isUnanswered } from '@/api/client'
import { createPageGuard } from '@/frame/pageGuard'
import { topPage } from '@/frame/stack/stack'
import { getAdProvider } from '@/platform/advertisement'
import AdVideo from './AdVideo.vue'

/** Shows the placeholder advertisement above the current page. Closing the page or the back key skips it. */
function showPlaceholderAd(): Promise<boolean> {
  return new Promise((resolve) => {
    const page = topPage()!
    const container = document.querySelector('#app > .phone')!.appendChild(document.createElement('div'))
    const adVideo = createApp(AdVideo, { onEnd: end })
    const leave = () => end(false)
    const back = () => {
      leave()
      return false
    }

    function end(watched: boolean) {
      adVideo.unmount()
      container.remove()
      page.backHandlers.splice(page.backHandlers.indexOf(back), 1)
      page.hooks.unload.delete(leave)
      resolve(watched)
    }
    page.backHandlers.push(back)
    page.hooks.unload.add(leave)
    adVideo.mount(container)
  })
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

const RETRY_DELAYS_MS = [1000, 2000, 3000]

/** Reports a completed advertisement. Retries without a response, so that the user doesn't lose the reward. */
async function reportWatched(ticket: string): Promise<void> {
  for (const ms of RETRY_DELAYS_MS) {
    try {
      await reportAdWatched(ticket, true)
      return
    }
    catch (error) {
      if (!isUnanswered(error))
        break
      await pause(ms)
    }
  }
  await reportAdWatched(ticket)
}

/**
 * Shows an advertisement for which the server grants a reward: `if (await watchAd({ slot: 'group', userId })) …`.
 * Returns whether it was watched completely; rejects if none is available.
 */
export async function watchAd(reward: AdReward): Promise<boolean> {
  const canContinue = createPageGuard()
  const adProvider = getAdProvider()
  if (adProvider) {
    await adProvider.load()
    return await canContinue() && adProvider.show(reward)
  }
  const { data: { ticket } } = await reportAdStarted(reward)
  const watched = await canContinue() && await showPlaceholderAd()
  if (watched)
    await reportWatched(ticket)
  return watched
}

const CHECK_DELAYS_MS = [0, 1000, 1000, 1500, 1500]

/**
 * Checks for some seconds whether the server has granted the reward, because the ad service may report it late. Rejects
 * if the server can't be reached.
 */
export async function waitForReward(isRewarded: () => Promise<boolean>): Promise<boolean> {
  let failure: unknown
  for (const ms of CHECK_DELAYS_MS) {
    await pause(ms)
    try {
      if (await isRewarded())
        return true
      failure = undefined
    }
    catch (error) {
      failure = error
    }
  }
  if (failure)
    throw failure
  return false
}
