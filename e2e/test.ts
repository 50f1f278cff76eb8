import process from 'node:process'
import { test as base } from '@playwright/test'
import { startTestServer } from '../scripts/testServer'

export { expect } from '@playwright/test'

/** Every worker has its own server. Each test starts with the original test data. */
export const test = base.extend<{ resetServer: void }, { origin: string }>({
  // eslint-disable-next-line no-empty-pattern -- Playwright reads from it what is needed.
  origin: [async ({}, use) => {
    const { origin, stop } = await startTestServer(process.env.E2E_APP!)
    await use(origin)
    await stop()
  }, { scope: 'worker', timeout: 60_000 }],

  baseURL: ({ origin }, use) => use(origin),

  resetServer: [async ({ request, browser }, use) => {
    await request.post('/dev/reset')
    await use()
    // Apps that are still open would slow down the next test.
    await Promise.all(browser.contexts().map(context => context.close()))
  }, { auto: true }],
})
