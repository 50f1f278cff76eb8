import { spawn } from 'node:child_process'
import process from 'node:process'
import { ensurePackages } from './install.mjs'

ensurePackages()

// With `LIVE`, open pages reload when the sources change, and live rooms get sample activity. Off: `LIVE= npm start`
const env = { LIVE: 'yes', ...process.env }
const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], { stdio: 'inherit', env })
server.on('exit', code => process.exit(code ?? 0))
// Ctrl+C also reaches the server, which saves its data and exits; this process follows it.
process.on('SIGINT', () => {})
process.on('SIGTERM', () => server.kill())
