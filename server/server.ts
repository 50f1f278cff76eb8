import type { FastifyInstance } from 'fastify'
import { EventEmitter } from 'node:events'
import multipart from '@fastify/multipart'
import statics from '@fastify/static'
import websocket from '@fastify/websocket'
import fastify from 'fastify'
import { serveBuiltApp, serveSources } from './app'
import { findAreas } from './areas'
import { now, startClock } from './clock'
import { dev } from './dev/dev'
import { watchRequests } from './dev/requests'
import { refuseWhenFull } from './files/room'
import { filesFolder, LARGEST, openFiles } from './files/store'
import { mount, SHOP } from './kernel'
import { serveLive } from './live/lines'
import { hearPresence } from './live/presence'
import { answer } from './messaging/lines'
import { addMissingPositions } from './messaging/queues'
import { serveRoom } from './messaging/rooms'
import { takeTurns } from './requestTurns'
import { seedWorld } from './seed/world'
import { admitShells } from './shells'
import { closeWorld, keepWorld, loadWorld } from './world/collection'

export interface ServerOptions {
  port: number
  /** The folder that keeps the world */
  world: string
  /** The built app; without it the sources are served as they are. */
  dist?: string
  /** The panel and its requests, which let anybody do anything */
  development: boolean
  /** Open pages follow the sources. */
  live?: boolean
}

/** On the channel an app says little; what it writes goes to the endpoints. In a meeting devices describe themselves at length. */
const LARGEST_SAYING = 65_536
/** What stands beside a file is held in memory: a signature and what it is for. */
const BESIDE_FILES = { fields: 10, fieldSize: 10_000, parts: 20 }

export async function startServer({ port, world, dist, development, live = false }: ServerOptions): Promise<FastifyInstance> {
  const areas = await findAreas()
  openFiles(world)
  // A proxy before it that speaks https says so: what is uploaded and shown must have addresses that phones take.
  const server = fastify({ routerOptions: { ignoreTrailingSlash: true }, forceCloseConnections: true, trustProxy: 'loopback' })
  const upgrades = new EventEmitter()
  takeTurns(server)
  server.register(multipart, { limits: { fileSize: LARGEST, files: 1, ...BESIDE_FILES } })
  server.register(websocket, { options: { server: upgrades as never, maxPayload: LARGEST_SAYING } })
  server.register(statics, { root: filesFolder(), serve: false })
  // Apps date by the server's time, which may be moved ahead.
  server.addHook('onRequest', async (_, reply) => void reply.header('date', new Date(now()).toUTCString()))
  admitShells(server)
  refuseWhenFull(server)
  if (development)
    watchRequests(server)
  server.register(async scope => mount(scope, development ? [...areas.main, dev, ...areas.panel] : areas.main))
  server.register(async scope => mount(scope, areas.shop, SHOP), { prefix: '/shop' })
  server.register(async (scope) => {
    scope.get('/im', { websocket: true }, answer)
    scope.get('/meeting', { websocket: true }, serveRoom)
    scope.get('/live', { websocket: true }, serveLive(hearPresence))
  })
  if (dist)
    serveBuiltApp(server, dist)
  else
    await serveSources(server, port, live)
  server.server.on('upgrade', (request, socket, head) => {
    const isForSources = !dist && request.headers['sec-websocket-protocol']?.startsWith('vite-')
    if (!isForSources)
      upgrades.emit('upgrade', request, socket, head)
  })

  const stopClock = startClock()
  server.addHook('onClose', async () => {
    stopClock()
    closeWorld()
  })
  // A world with known passwords is for trying things out.
  if (loadWorld(world))
    addMissingPositions()
  else if (development)
    await seedWorld()
  await server.listen({ port, host: 'localhost' })
  // Only who has got the port writes: a second server on the same folder must not get this far.
  keepWorld(world)
  return server
}
