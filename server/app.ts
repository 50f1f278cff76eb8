import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Plugin } from 'vite'
import { resolve } from 'node:path'
import statics from '@fastify/static'

/** What the app asks of an area that isn't here; everything else that has no route is a file of the app. */
const isCall = ({ method, headers }: FastifyRequest) => !['GET', 'HEAD'].includes(method) || 'x-app-version' in headers
const NOT_HERE = { code: 404, message: '该功能暂未开通' }

/** The app as it is built for users */
export function serveBuiltApp(server: FastifyInstance, dist: string): void {
  server.register(statics, {
    root: resolve(dist),
    decorateReply: false,
    cacheControl: false,
    setHeaders: (reply, path) => {
      reply.setHeader('cache-control', path.includes('/assets/') ? 'public, max-age=31536000, immutable' : 'no-cache')
    },
  })
  server.setNotFoundHandler((_, reply) => reply.code(404).send(NOT_HERE))
}

/**
 * Modules hold the app's state: with a new one among old ones it would stand in two places,
 * so the page loads again. Pages that aren't `live` stay as they were loaded.
 */
const followSources = (live: boolean): Plugin => ({
  name: 'follow-sources',
  hotUpdate({ file }) {
    if (live && !file.endsWith('.ts'))
      return
    if (live && this.environment.name === 'client')
      this.environment.hot.send({ type: 'full-reload' })
    return []
  },
})

/** The app from its sources; `live` pages show each change at once. */
export async function serveSources(server: FastifyInstance, port: number, live: boolean): Promise<void> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    // Several servers may run in one folder; each prepares the packages for itself.
    cacheDir: `node_modules/.vite/${port}`,
    plugins: [followSources(live)],
    server: {
      middlewareMode: true,
      // Other pages of this machine read nothing here, and nobody what isn't part of the app: the world, keys, the server.
      cors: false,
      fs: { allow: ['index.html', 'src', 'node_modules'] },
      ws: { server: server.server },
      watch: { ignored: ['**/world/**', '**/dist/**', '**/shots/**', '**/android/**', '**/ios/**'] },
    },
  })
  server.addHook('onClose', () => vite.close())
  server.setNotFoundHandler((request, reply) => {
    if (isCall(request))
      return reply.code(404).send(NOT_HERE)
    reply.hijack()
    vite.middlewares(request.raw, reply.raw, () => {
      reply.raw.writeHead(404).end()
    })
  })
}
