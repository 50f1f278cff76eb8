import process from 'node:process'
import { ensureBrowser, ensurePackages, run, runAside } from './install.mjs'

/**
 * `npm test` runs everything, `npm test -- lint` or another name only that step.
 * What follows a name goes to its tool: `npm test -- e2e friends --trace on` runs the flows of that file and keeps
 * what they did to look at.
 */
const checks = {
  types: ['vue-tsc', '--noEmit'],
  lint: ['eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint/'],
  unit: ['vitest', 'run'],
}
const [chosen, ...words] = process.argv.slice(2)
const names = [...Object.keys(checks), 'e2e']
if (chosen && !names.includes(chosen))
  throw new Error(`npm test knows ${names.join(', ')}, not ${chosen}`)

const browser = !chosen || chosen === 'e2e' ? ensureBrowser() : undefined
ensurePackages()

/** All at once: each alone leaves most of the machine idle. What failed is told last. */
async function runChecks() {
  const env = process.stdout.isTTY ? { ...process.env, FORCE_COLOR: '1' } : process.env
  const failures = {}
  await Promise.all(Object.entries(checks).map(async ([name, command]) => {
    const { failed, said } = await runAside('npx', command, { env })
    if (failed)
      failures[name] = said
    else
      console.log(`${said}✓ ${name}`)
  }))
  const names = Object.keys(failures)
  if (!names.length)
    return
  console.error(`${Object.values(failures).join('\n')}\n✗ ${names.join(', ')}`)
  process.exit(1)
}

if (checks[chosen])
  run('npx', [...checks[chosen], ...words])
else if (!chosen)
  await runChecks()
if (browser) {
  process.env.CHROMIUM = await browser
  run('npx', ['playwright', 'test', ...words])
}
