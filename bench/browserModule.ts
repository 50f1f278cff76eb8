/*
 * Gives a benchmark a page in which it can call functions of one module by name. The profile lives
 * in a temporary folder, which is deleted last, after the browser that writes to it has closed,
 * even when the measurement fails.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import process from 'node:process'
import { chromium } from '@playwright/test'
import { serveSources } from '../e2e/sources'

/**
 * `name` picks the function and `given` becomes its arguments. `Result` is only the caller's claim
 * about what comes back.
 */
type RunInPage = <Result>(name: string, ...given: unknown[]) => Promise<Result>

/** Runs measurements inside a page that has imported `module`. The browser stores its data on disk, as on phones. */
export async function withBrowserModule<Measured>(module: string, measure: (run: RunInPage) => Promise<Measured>): Promise<Measured> {
  const folder = mkdtempSync(`${tmpdir()}/bench-`)
  const sources = await serveSources(8610)
  const context = await chromium.launchPersistentContext(folder, { executablePath: process.env.CHROMIUM || '/usr/bin/chromium' })
  try {
    const page = await context.newPage()
    await sources.open(page)
    return await measure((name, ...given) => sources.run(page, module, name, ...given))
  }
  finally {
    await context.close()
    await sources.close()
    rmSync(folder, { recursive: true, force: true })
  }
}
