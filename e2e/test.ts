import process from 'node:process'
import { test as base } from '@playwright/test'
import { startWorld } from '../scripts/world'

export { expect } from '@playwright/test'

/** Every worker has a server of its own. Each test finds the seeded world on it, as nobody has touched it. */
export const test = base.extend<{ freshWorld: void }, { origin: string }>({
  // eslint-disable-next-line no-empty-pattern -- Playwright reads from it what is needed.
  origin: [async ({}, use) => {
    const { origin, end } = await startWorld(process.env.E2E_APP!)
    await use(origin)
    await end()
  }, { scope: 'worker', timeout: 60_000 }],

  baseURL: ({ origin }, use) => use(origin),

  freshWorld: [async ({ request, browser }, use) => {
    await request.post('/dev/reset')
    await use()
    // Apps that went on running would take time from the next test.
    await Promise.all(browser.contexts().map(context => context.close()))
  }, { auto: true }],
})
