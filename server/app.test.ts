/*
 * Starts one server on a temporary data folder and checks it from outside, through HTTP and a
 * WebSocket. Both tests use this server, and the second one closes it. Tests that need it running
 * must therefore come before that one.
 */
import type { FastifyInstance } from 'fastify'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { startServer } from './server'

const world = mkdtempSync(join(tmpdir(), 'world-'))
let server: FastifyInstance

beforeAll(async () => {
  // Port 0 lets the system choose a free port, which the tests read from the listening server.
  server = await startServer({ port: 0, world, development: true })
}, 60_000)
afterAll(async () => {
  await server.close()
  rmSync(world, { recursive: true })
})

it('serves the app\'s sources, but no other files of the project', async () => {
  const { port } = server.server.address() as { port: number }
  const ask = (path: string) => fetch(`http://localhost:${port}${path}`, { headers: { accept: '*/*' } })
  expect([(await ask('/')).status, (await ask('/src/config/siteinfo.ts')).status]).toEqual([200, 200])
  // The address on the app's poster
  expect(new URL((await ask('/share/')).url).pathname).toBe('/')
  // Comparing the path along with the status makes a failure show which path was served.
  for (const path of [`/@fs${world}/journal.jsonl`, '/.env.local', '/.env.local?import&raw', '/server/settings.ts', '/package.json?raw'])
    expect([path, (await ask(path)).status]).toEqual([path, 403])
})

it('closes although a page is open', async () => {
  const { port } = server.server.address() as { port: number }
  const script = await (await fetch(`http://localhost:${port}/@vite/client`)).text()
  // Connects like an open page, with the token that Vite writes into its client script.
  const page = new WebSocket(`ws://localhost:${port}/?token=${/wsToken = "(.+?)"/.exec(script)![1]}`, 'vite-hmr')
  await once(page, 'open')
  await server.close()
  await expect.poll(() => page.readyState).toBe(WebSocket.CLOSED)
}, 10_000)
