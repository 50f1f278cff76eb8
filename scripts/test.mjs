import process from 'node:process'
import { ensurePackages, findOrInstallBrowser, runAndCaptureOutput, runOrExit } from './install.mjs'

/**
 * `npm test` runs all checks, `npm test -- lint` only one. More arguments are passed to its tool: `npm test -- e2e
 * friends --trace on` runs the tests of `friends.spec.ts` and records traces.
 */
const CHECKS = {
  types: ['vue-tsc', '--noEmit'],
  lint: ['eslint', '.', '--cache', '--cache-location', 'node_modules/.cache/eslint/'],
  unit: ['vitest', 'run'],
}
const [chosen, ...words] = process.argv.slice(2)
const names = [...Object.keys(CHECKS), 'e2e']
if (chosen && !names.includes(chosen))
  throw new Error(`npm test knows ${names.join(', ')}, not ${chosen}`)

const browser = !chosen || chosen === 'e2e' ? findOrInstallBrowser() : undefined
ensurePackages()

/** Runs the checks in parallel, because a single one doesn't use all cores. Prints the failed ones last. */
async function runChecks() {
  const env = process.stdout.isTTY ? { ...process.env, FORCE_COLOR: '1' } : process.env
  const failures = {}
  await Promise.all(Object.entries(CHECKS).map(async ([name, command]) => {
    const { failed, output } = await runAndCaptureOutput('npx', command, { env })
    if (failed)
      failures[name] = output
    else
      console.log(`${output}✓ ${name}`)
  }))
  const names = Object.keys(failures)
  if (!names.length)
    return
  console.error(`${Object.values(failures).join('\n')}\n✗ ${names.join(', ')}`)
  process.exit(1)
}

if (CHECKS[chosen])
  runOrExit('npx', [...CHECKS[chosen], ...words])
else if (!chosen)
  await runChecks()
if (browser) {
  process.env.CHROMIUM = await browser
  runOrExit('npx', ['playwright', 'test', ...words])
}
