import type { Page } from '@playwright/test'
import type { Measure } from './run'
import { withBuiltApp } from './builtApp'
import { compare } from './compare'

const FEW = 5
const MANY = 5000
const ROUNDS = 15

/** From the tap until the members' faces are drawn; then the page is left again. */
async function opening(page: Page, address: string): Promise<number> {
  const took = await page.evaluate(address => new Promise<number>((resolve) => {
    const start = performance.now()
    const changes = new MutationObserver(() => {
      if (!document.querySelector('[data-page="pages/group/detail"] .cell'))
        return
      changes.disconnect()
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)))
    })
    changes.observe(document, { childList: true, subtree: true })
    location.hash = address
  }), address)
  // What the server answers is kept before the next one begins.
  await page.waitForTimeout(300)
  await page.goBack()
  await page.waitForSelector('[data-page="pages/group/detail"]', { state: 'detached' })
  return took
}

export default (): Promise<Measure[]> => withBuiltApp(async (app) => {
  const { context, userId } = await app.browserWith(2)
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
  const [small, large] = ids.map(id => `#/pages/group/detail?gid=${id}`)
  await opening(page, small)
  await opening(page, large)
  return [{
    name: 'opening the profile of a group of 5,000, beside one of 5',
    ...await compare(ROUNDS, async () => [await opening(page, small), await opening(page, large)]),
    limit: 1.3,
  }]
})
