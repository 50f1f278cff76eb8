import process from 'node:process'
import { ensureBrowser, ensurePackages, run } from './install.mjs'

/** `npm run bench` runs all benchmarks, `npm run bench -- store` only those whose names contain "store". */
ensurePackages()
process.env.CHROMIUM = await ensureBrowser()
run('npx', ['tsx', 'bench/run.ts', ...process.argv.slice(2)])
