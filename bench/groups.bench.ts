/*
 * Creates two groups for one person, with 5 and 5,000 members, and times how long their profiles
 * take to open. Both are opened in turn on the same page and their medians are compared, so that
 * load on the machine affects both.
 */
import type { Page } from '@playwright/test'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { measureMedians } from './measureMedians'
import { timeToOpen } from './timeToOpen'

const FEW = 5
const MANY = 5000
const ROUNDS = 15

/** Leaves time to store the server's response before the next round. */
const PAUSE_MS = 300
const timeToOpenProfile = (page: Page, address: string) => timeToOpen(page, address, '[data-page="pages/group/detail"] .cell', PAUSE_MS)

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const { context, userId } = await app.openBrowserWithBacklog(2)
  for (const members of [FEW, MANY])
    await app.dev('/dev/fill', { userId, groups: 1, members })
  const page = await context.newPage()
  await page.goto('/')
  await page.waitForFunction(id => localStorage.getItem(`${id}_FILLED`), userId, { timeout: 120_000 })
  const ids = await page.evaluate(async () => {
    const headers = { 'access-token': JSON.parse(localStorage.getItem('accessToken')!) }
    const { data } = await (await fetch('/account/data/second', { headers })).json()
    return (data.groupList as { id: number }[]).map(({ id }) => id)
  })
  // Relies on the groups being listed in the order of their creation, the small one first.
  const [small, large] = ids.map(id => `#/pages/group/detail?gid=${id}`)
  // Opens each once without counting it, so that first-time loading stays out of the rounds.
  await timeToOpenProfile(page, small)
  await timeToOpenProfile(page, large)
  return [{
    name: 'opening the profile of a group of 5,000, beside one of 5',
    ...await measureMedians(ROUNDS, async () => [await timeToOpenProfile(page, small), await timeToOpenProfile(page, large)]),
    limit: 1.3,
  }]
})
