import type { Page } from '@playwright/test'
import type { ViteDevServer } from 'vite'
import { expect, test } from '@playwright/test'
import { createServer } from 'vite'
import { contract } from '../src/db/contract'

/** The modules of the store come straight from their sources, so that the built app holds nothing for tests. */
let sources: ViteDevServer
let address: string

test.beforeAll(async () => {
  sources = await createServer({ cacheDir: 'node_modules/.cache/store-test', server: { port: 8600, hmr: false, ws: false }, logLevel: 'error' })
  await sources.listen()
  address = sources.resolvedUrls!.local[0]
})
test.afterAll(() => sources.close())

async function openPlainPage(page: Page): Promise<void> {
  await page.route('**/plain', route => route.fulfill({ contentType: 'text/html', body: '<title>store</title>' }))
  await page.goto(`${address}plain`)
}

for (const name of Object.keys(contract)) {
  test(`the browser's database ${name}`, async ({ page }) => {
    await openPlainPage(page)
    await page.evaluate(async ([name, address]) => {
      const [{ contract }, { open }] = await Promise.all([import(`${address}src/db/contract.ts`), import(`${address}src/db/browser.ts`)])
      await contract[name](open)
    }, [name, address])
  })
}

/** How many notes the user has after one more, or why it couldn't be written */
function addNote(page: Page): Promise<number | string> {
  return page.evaluate(async (address) => {
    const { open } = await import(`${address}src/db/browser.ts`)
    try {
      const db = await open(7)
      await db.run('CREATE TABLE IF NOT EXISTS Notes (id INTEGER PRIMARY KEY)')
      return (await db.run('INSERT INTO Notes DEFAULT VALUES')).lastId
    }
    catch (error) {
      return (error as Error).name
    }
  }, address)
}

test('a reload keeps the database, a second tab has to wait for the first one to close', async ({ page, context }) => {
  await openPlainPage(page)
  expect(await addNote(page)).toBe(1)
  await page.reload()
  expect(await addNote(page)).toBe(2)

  const second = await context.newPage()
  await openPlainPage(second)
  expect(await addNote(second)).toBe('DatabaseBusy')
  await page.close()
  expect(await addNote(second)).toBe(3)
})
