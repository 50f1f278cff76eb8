import type { AdReward } from '@/wire/advertisement'
import { createApp } from 'vue'
import { reportAdWatched, requestAdTicket } from '@/api/advertisement'
import { isNoResponseError } from '@/api/client'
import { closeWithPage } from '@/frame/above/closeWithPage'
import { topPage } from '@/frame/stack/stack'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { getRewardedAdProvider } from '@/platform/advertisement'
import AdVideo from './AdVideo.vue'

/**
 * Shows the placeholder advertisement above the current page. Returns whether it was watched to the end; closing the
 * page or the back key skips it.
 */
function showPlaceholderAd(): Promise<boolean> {
  return new Promise((resolve) => {
    const page = topPage()!
    const container = page.element!.appendChild(document.createElement('div'))
    const adVideo = createApp(AdVideo, { onEnd: end })
    const stopClosing = closeWithPage(page, () => end(false))

    function end(watched: boolean) {
      adVideo.unmount()
      container.remove()
      stopClosing()
      resolve(watched)
    }
    adVideo.mount(container)
  })
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

const RETRY_DELAYS_MS = [1000, 2000, 3000]

/**
 * Tells the server that an advertisement was watched. Retries if no response arrives, so that the user doesn't lose the
 * reward.
 */
async function reportWatched(ticket: string): Promise<void> {
  for (const ms of RETRY_DELAYS_MS) {
    try {
      await reportAdWatched(ticket, true)
      return
    }
    catch (error) {
      if (!isNoResponseError(error))
        break
      await pause(ms)
    }
  }
  await reportAdWatched(ticket)
}

/**
 * Shows an advertisement for which the server grants a reward. Returns whether it was watched to the end; rejects if
 * none is available.
 * `if (await showRewardedAd({ slot: 'group', userId })) …`
 */
export async function showRewardedAd(reward: AdReward): Promise<boolean> {
  const canContinue = createStillOnPageCheck()
  const adProvider = getRewardedAdProvider()
  if (adProvider) {
    await adProvider.load()
    return await canContinue() && adProvider.show(reward)
  }
  const { data: { ticket } } = await requestAdTicket(reward)
  const watched = await canContinue() && await showPlaceholderAd()
  if (watched)
    await reportWatched(ticket)
  return watched
}

const CHECK_DELAYS_MS = [0, 1000, 1000, 1500, 1500]

/**
 * Waits until the server has granted the reward for a watched advertisement, which the ad service may report late.
 * Calls `isRewarded` up to five times within five seconds. Returns its last result; rejects if the last call failed.
 */
export async function waitUntilRewardGranted(isRewarded: () => Promise<boolean>): Promise<boolean> {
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
