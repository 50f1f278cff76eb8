import type { FastifyInstance } from 'fastify'
import { EventEmitter } from 'node:events'
import { parse } from 'node:querystring'
import formbody from '@fastify/formbody'
import multipart from '@fastify/multipart'
import statics from '@fastify/static'
import websocket from '@fastify/websocket'
import fastify from 'fastify'
import { serveAppSources, serveBuiltApp } from './app'
import { importEndpointAreas } from './areas'
import { now, startJobRunner } from './clock'
import { devPanelRoutes } from './dev/dev'
import { protectPanel, recordRequestsAndSimulateFaults } from './dev/requests'
import { rejectWritesWhenDiskFull } from './files/diskSpace'
import { filesFolder, MAX_FILE_SIZE, prepareFilesFolder } from './files/store'
import { registerAreaEndpoints, SHOP_API } from './kernel'
import { createLiveSocketHandler } from './live/connections'
import { handlePresenceMessage } from './live/presence'
import { serveChannelSocket } from './messaging/connections'
import { backfillGroupSubscriptions } from './messaging/mailboxes'
import { serveMeetingSocket } from './messaging/meetings'
import { allowNativeAppOrigins } from './nativeAppAccess'
import { queueAllRequestsFairly } from './requestTurns'
import { resetAndSeedWorld } from './seed/world'
import { closeJournal, loadWorldIfSaved, persistWorldAndChanges } from './world/collection'

export interface ServerOptions {
  port: number
  /** The folder with the stored data */
  world: string
  /** The folder of the built app. Without it, the app is served from its sources. */
  dist?: string
  /** Whether to serve the `/dev` panel, with which anybody can change anything */
  development: boolean
  /** Whether open pages reload when the sources change */
  live?: boolean
}

/**
 * Largest WebSocket message in bytes. Chat messages use HTTP; the largest messages here are WebRTC descriptions in
 * meetings.
 */
const MAX_SOCKET_MESSAGE = 65_536
/**
 * Limits for the form fields of a file upload, which are held in memory. Uploads need at most two fields: a signature
 * and the policy that it signs.
 */
const UPLOAD_FIELD_LIMITS = { fields: 10, fieldSize: 10_000, parts: 20 }

export async function startServer({ port, world, dist, development, live = false }: ServerOptions): Promise<FastifyInstance> {
  const areas = await importEndpointAreas()
  prepareFilesFolder(world)
  // Trusts the local proxy's headers, so that URLs of uploaded files start with https when the proxy uses it.
  const server = fastify({ routerOptions: { ignoreTrailingSlash: true }, forceCloseConnections: true, trustProxy: 'loopback' })
  const upgrades = new EventEmitter()
  queueAllRequestsFairly(server)
  // `parse` reads at most a thousand fields, so that a form can't block the server.
  server.register(formbody, { parser: text => parse(text) })
  server.register(multipart, { limits: { fileSize: MAX_FILE_SIZE, files: 1, ...UPLOAD_FIELD_LIMITS } })
  server.register(websocket, { options: { server: upgrades as never, maxPayload: MAX_SOCKET_MESSAGE } })
  server.register(statics, { root: filesFolder(), serve: false })
  // The app takes the server's time from the `date` header. `/dev/clock` can move that time ahead.
  server.addHook('onRequest', async (_, reply) => void reply.header('date', new Date(now()).toUTCString()))
  allowNativeAppOrigins(server)
  rejectWritesWhenDiskFull(server)
  if (development) {
    protectPanel(server)
    recordRequestsAndSimulateFaults(server)
  }
  server.register(async scope => registerAreaEndpoints(scope, development ? [...areas.main, devPanelRoutes, ...areas.panel] : areas.main))
  server.register(async scope => registerAreaEndpoints(scope, areas.shop, SHOP_API), { prefix: '/shop' })
  server.register(async (scope) => {
    scope.get('/im', { websocket: true }, serveChannelSocket)
    scope.get('/meeting', { websocket: true }, serveMeetingSocket)
    scope.get('/live', { websocket: true }, createLiveSocketHandler(handlePresenceMessage))
  })
  if (dist)
    serveBuiltApp(server, dist)
  else
    await serveAppSources(server, port, live)
  server.server.on('upgrade', (request, socket, head) => {
    const isForSources = !dist && request.headers['sec-websocket-protocol']?.startsWith('vite-')
    if (!isForSources)
      upgrades.emit('upgrade', request, socket, head)
  })

  const stopClock = startJobRunner()
  server.addHook('onClose', async () => {
    stopClock()
    closeJournal()
  })
  // Only development servers get seeded data: everybody knows its passwords.
  if (loadWorldIfSaved(world))
    backfillGroupSubscriptions()
  else if (development)
    await resetAndSeedWorld()
  await server.listen({ port, host: 'localhost' })
  // Starts saving only after listening: if another server already uses the port, this one fails before writing to its
  // data.
  persistWorldAndChanges(world)
  return server
}
