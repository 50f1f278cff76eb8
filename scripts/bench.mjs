import process from 'node:process'
import { ensureBrowser, ensurePackages, run } from './install.mjs'

/** `npm run bench` measures everything; `npm run bench -- store` only what is named so. */
ensurePackages()
process.env.CHROMIUM = await ensureBrowser()
run('npx', ['tsx', 'bench/run.ts', ...process.argv.slice(2)])
