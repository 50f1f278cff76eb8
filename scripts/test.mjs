import process from 'node:process'
import { ensureBrowser, ensurePackages, run } from './install.mjs'

/** `npm test` runs everything; `npm test -- e2e` or another name only that step. */
ensurePackages()
const steps = {
  types: () => run('npx', ['vue-tsc', '--noEmit']),
  lint: () => run('npx', ['eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint/']),
  unit: () => run('npx', ['vitest', 'run']),
  async e2e() {
    process.env.CHROMIUM = await ensureBrowser()
    // Only the bundle that people get lacks the page of samples, which the tests use.
    run('npx', ['vite', 'build', '--mode', 'test', '--logLevel', 'warn'])
    run('npx', ['playwright', 'test'])
  },
}
const chosen = process.argv.slice(2)
for (const name of chosen.length ? chosen : Object.keys(steps))
  await steps[name]()
