import type { Measure } from './run'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import process from 'node:process'
import { chromium } from '@playwright/test'
import { serveSources } from '../e2e/sources'

const PAGE = 'bench/storePage.ts'

function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)]
}

/** The medians of two things that are measured in turn, so that both meet the same load of the machine */
async function compare(rounds: number, measure: () => Promise<[number, number]>): Promise<{ yardstick: number, value: number }> {
  const pairs: [number, number][] = []
  for (let round = 0; round < rounds; round++)
    pairs.push(await measure())
  return { yardstick: median(pairs.map(([yardstick]) => yardstick)), value: median(pairs.map(([, value]) => value)) }
}

/** The browser's own database, in a profile on the disk as users have it */
export default async function (): Promise<Measure[]> {
  const folder = mkdtempSync(`${tmpdir()}/bench-store-`)
  const sources = await serveSources(8610)
  const context = await chromium.launchPersistentContext(folder, { executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  try {
    const page = await context.newPage()
    await sources.open(page)
    await sources.run(page, PAGE, 'signIn')
    const stored = await compare(9, () => sources.run(page, PAGE, 'storeBacklog', 10_000, 100))
    await sources.run(page, PAGE, 'fillChats', 30, 100_000)
    const history = await compare(31, () => sources.run(page, PAGE, 'readPages'))
    const value: number = await sources.run(page, PAGE, 'countListQueries', 5000)
    const yardstick: number = await sources.run(page, PAGE, 'countListQueries', 20)
    return [
      { name: 'storing 10,000 messages of 100 chats, beside their bare rows', ...stored, limit: 3 },
      { name: 'a page of a chat with 100,000 messages, beside one with 30', ...history, limit: 1.5 },
      { name: 'the list of 5,000 chats, beside that of 20', value, yardstick, limit: 1, unit: 'queries' },
    ]
  }
  finally {
    await context.close()
    await sources.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
