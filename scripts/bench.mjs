import process from 'node:process'
import { ensurePackages, findOrInstallBrowser, runOrExit } from './install.mjs'

/** `npm run bench` runs all benchmarks, `npm run bench -- store` only those whose names contain "store". */
ensurePackages()
process.env.CHROMIUM = await findOrInstallBrowser()
runOrExit('npx', ['tsx', 'bench/run.ts', ...process.argv.slice(2)])
