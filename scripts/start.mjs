import { spawn } from 'node:child_process'
import process from 'node:process'
import { ensurePackages } from './install.mjs'

ensurePackages()

// Pages reload with the sources for whoever works on them, but not under a test that starts the server itself.
const env = { LIVE: 'yes', ...process.env }
const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { stdio: 'inherit', env })
server.on('exit', code => process.exit(code ?? 0))
// Ctrl+C reaches the server too: it keeps the world and ends, and this process after it.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => server.kill())
