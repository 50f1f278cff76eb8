import type { ChildProcess } from 'node:child_process'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import process from 'node:process'

export interface World {
  origin: string
  end: () => Promise<void>
}

/** Builds the app into a folder that nobody else builds into. The mode `test` adds the page of samples. */
export async function buildApp(folder: string, mode = 'production'): Promise<void> {
  const vite = spawn(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--mode', mode, '--outDir', folder, '--emptyOutDir', '--logLevel', 'error'], {
    env: { ...process.env, NODE_ENV: 'production' },
    stdio: 'inherit',
  })
  const [code] = await once(vite, 'exit')
  if (code)
    throw new Error('the app could not be built')
}

/** A server with a freshly seeded world on a port that was free; it ends with this process, however that ends. */
export async function startWorld(dist: string): Promise<World> {
  const world = mkdtempSync(join(tmpdir(), 'mivora-world-'))
  const server = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    env: { ...process.env, PORT: '0', WORLD: world, DIST: dist, NODE_ENV: 'development', LIVE: '' },
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  })
  const ended = once(server, 'exit')
  const end = async () => {
    server.kill()
    await ended
    rmSync(world, { recursive: true, force: true })
  }
  try {
    return { origin: await originOf(server), end }
  }
  catch (error) {
    await end()
    throw error
  }
}

function originOf(server: ChildProcess): Promise<string> {
  return new Promise((resolve, reject) => {
    server.on('message', (said: { origin?: string }) => said.origin && resolve(said.origin))
    server.once('exit', () => reject(new Error('the local server did not start')))
  })
}
