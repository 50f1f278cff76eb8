import type { AdReward } from '@/wire/advertisement'
import { createApp } from 'vue'
import { advertisementBegins, advertisementWatched } from '@/api/advertisement'
import { isUnanswered } from '@/api/client'
import { fromHere } from '@/frame/fromHere'
import { topPage } from '@/frame/stack/stack'
import { adSupplier } from '@/platform/advertisement'
import AdFilm from './AdFilm.vue'

/** Stands above the page that asks and ends with it; the back key cuts it short. */
function showFilm(): Promise<boolean> {
  return new Promise((resolve) => {
    const page = topPage()!
    const place = document.querySelector('#app > .phone')!.appendChild(document.createElement('div'))
    const film = createApp(AdFilm, { onEnd: end })
    const leave = () => end(false)
    const back = () => {
      leave()
      return false
    }

    function end(watched: boolean) {
      film.unmount()
      place.remove()
      page.backHandlers.splice(page.backHandlers.indexOf(back), 1)
      page.hooks.unload.delete(leave)
      resolve(watched)
    }
    page.backHandlers.push(back)
    page.hooks.unload.add(leave)
    film.mount(place)
  })
}

const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

const AGAIN_MS = [1000, 2000, 3000]

/** Nobody watches a film for nothing because the line broke at its end: the server is told until it answers. */
async function tellWatched(ticket: string): Promise<void> {
  for (const ms of AGAIN_MS) {
    try {
      await advertisementWatched(ticket, true)
      return
    }
    catch (error) {
      if (!isUnanswered(error))
        break
      await pause(ms)
    }
  }
  await advertisementWatched(ticket)
}

/**
 * Shows an advertisement for a reward that the server gives: `if (await watchAd({ slot: 'group', userId })) …`. Answers
 * whether it was watched to its end; rejects when there is none.
 */
export async function watchAd(reward: AdReward): Promise<boolean> {
  const isHere = fromHere()
  const supplier = adSupplier()
  if (supplier) {
    await supplier.load()
    return await isHere() && supplier.show(reward)
  }
  const { data: { ticket } } = await advertisementBegins(reward)
  const watched = await isHere() && await showFilm()
  if (watched)
    await tellWatched(ticket)
  return watched
}

const PAUSES_MS = [0, 1000, 1000, 1500, 1500]

/**
 * Whoever shows the film may tell the server a little later: asks again for some seconds whether the reward has come.
 * Rejects when nobody answers that.
 */
export async function rewardCame(hasCome: () => Promise<boolean>): Promise<boolean> {
  let failure: unknown
  for (const ms of PAUSES_MS) {
    await pause(ms)
    try {
      if (await hasCome())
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
