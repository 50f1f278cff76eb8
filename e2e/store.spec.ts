import type { Page } from '@playwright/test'
import { expect, test } from '@playwright/test'
import { contract } from '../src/db/contract'
import { serveSources } from './sources'

let sources: Awaited<ReturnType<typeof serveSources>>

test.beforeAll(async () => {
  sources = await serveSources(8600)
})
test.afterAll(() => sources.close())

const addNote = (page: Page) => sources.run<number | string>(page, 'e2e/storePage.ts', 'addNote')

test('the browser\'s database keeps the contract', async ({ page }) => {
  await sources.open(page)
  for (const name of Object.keys(contract))
    await test.step(name, () => sources.run(page, 'e2e/storePage.ts', 'keepContract', name))
})

test('a reload keeps the database, a second tab has to wait for the first one to close', async ({ page, context }) => {
  await sources.open(page)
  expect(await addNote(page)).toBe(1)
  await page.reload()
  expect(await addNote(page)).toBe(2)

  const second = await context.newPage()
  await sources.open(second)
  expect(await addNote(second)).toBe('DatabaseBusy')
  await page.close()
  expect(await addNote(second)).toBe(3)
})
