import process from 'node:process'
import { ensureBrowser, ensurePackages, run } from './install.mjs'

/**
 * `npm test` runs everything, `npm test -- lint` or another name only that step.
 * What follows a name goes to its tool: `npm test -- e2e friends` runs the flows of that file.
 */
ensurePackages()
const steps = {
  types: () => run('npx', ['vue-tsc', '--noEmit']),
  lint: () => run('npx', ['eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint/']),
  unit: words => run('npx', ['vitest', 'run', ...words]),
  async e2e(words) {
    process.env.CHROMIUM = await ensureBrowser()
    run('npx', ['playwright', 'test', ...words])
  },
}
const [chosen, ...words] = process.argv.slice(2)
if (chosen && !steps[chosen])
  throw new Error(`npm test knows ${Object.keys(steps).join(', ')}, not ${chosen}`)
for (const name of chosen ? [chosen] : Object.keys(steps))
  await steps[name](words)
