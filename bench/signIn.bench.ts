import type { Measure } from './run'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import process from 'node:process'
import { chromium } from '@playwright/test'
import { serveSources } from '../e2e/sources'
import { compare } from './compare'

const PAGE = 'bench/signInPage.ts'

/** A first sign-in on a device, from the server's reply on */
export default async function (): Promise<Measure[]> {
  const folder = mkdtempSync(`${tmpdir()}/bench-sign-in-`)
  const sources = await serveSources(8611)
  const context = await chromium.launchPersistentContext(folder, { executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  try {
    const page = await context.newPage()
    await sources.open(page)
    await sources.run(page, PAGE, 'signIn')
    const filled = await compare(9, () => sources.run(page, PAGE, 'fill'))
    return [{ name: 'keeping 3,000 friends and 40 groups, beside their bare rows', ...filled, limit: 3 }]
  }
  finally {
    await context.close()
    await sources.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
