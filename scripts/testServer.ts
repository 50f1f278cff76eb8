import type { ChildProcess } from 'node:child_process'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'

export interface TestServer {
  origin: string
  stop: () => Promise<void>
}

/**
 * Builds the app into the given folder. The mode `test` adds the page with component samples. Several builds can run at
 * the same time.
 */
export async function buildApp(folder: string, mode = 'production', settings: Record<string, string> = {}): Promise<void> {
  const vite = spawn(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--mode', mode, '--outDir', folder, '--emptyOutDir', '--bypass-lock', '--logLevel', 'error'], {
    env: { ...process.env, ...settings, NODE_ENV: 'production' },
    stdio: 'inherit',
  })
  const [code] = await once(vite, 'exit')
  if (code)
    throw new Error('the app could not be built')
}

/** Starts a local server with new test data on a free port. It stops with this process, even if that crashes. */
export async function startTestServer(dist: string): Promise<TestServer> {
  const dataFolder = mkdtempSync(join(tmpdir(), 'mivora-world-'))
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', WORLD: dataFolder, DIST: dist, NODE_ENV: 'development', LIVE: '' },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  const exited = once(server, 'exit')
  const stop = async () => {
    server.kill()
    await exited
    rmSync(dataFolder, { recursive: true, force: true })
  }
  try {
    return { origin: await waitForOrigin(server), stop }
  }
  catch (error) {
    await stop()
    throw error
  }
}

function waitForOrigin(server: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    server.on('message', (message: { origin?: string }) => message.origin && resolve(message.origin))
    server.once('exit', () => reject(new Error('the local server did not start')))
  })
}
