import type { FastifyInstance, FastifyRequest } from 'fastify'
import type { Plugin } from 'vite'
import { relative, resolve, sep } from 'node:path'
import statics from '@fastify/static'
import codeFolders from './codeFolders.json'

/**
 * Whether a request without a route is for an API endpoint that this server lacks. All others ask for a file of the
 * app.
 */
const isApiRequest = ({ method, headers }: FastifyRequest) => !['GET', 'HEAD'].includes(method) || 'x-app-version' in headers
const NOT_AVAILABLE = { code: 404, message: '该功能暂未开通' }

/**
 * How long browsers may keep the files of each folder, so that they needn't ask again and work offline. The names of
 * `assets` change with their content. All files of `static` are loaded again with each version of the app.
 */
const CACHE_CONTROL: Record<string, string> = { assets: 'public, max-age=31536000, immutable', static: 'public, max-age=2592000' }

export function serveBuiltApp(server: FastifyInstance, dist: string): void {
  const root = resolve(dist)
  server.register(statics, {
    root,
    decorateReply: false,
    cacheControl: false,
    setHeaders: (reply, path) => {
      reply.setHeader('cache-control', CACHE_CONTROL[relative(root, path).split(sep)[0]] ?? 'no-cache')
    },
  })
  server.setNotFoundHandler((_, reply) => reply.code(404).send(NOT_AVAILABLE))
}

/**
 * Reloads the whole page when a TypeScript module changes: replacing a single one would leave two copies of the app's
 * state. Changes to the server's code restart the server (`scripts/start.mjs`), and pages reload by themselves once it's
 * back. With `live` off, open pages don't change at all.
 */
const reloadOnChange = (live: boolean): Plugin => ({
  name: 'follow-sources',
  hotUpdate({ file }) {
    if (live && !file.endsWith('.ts'))
      return
    const { name, config } = this.environment
    if (live && name === 'client' && !codeFolders.some(folder => file.startsWith(`${config.root}/${folder}/`)))
      this.environment.hot.send({ type: 'full-reload' })
    return []
  },
})

/** Serves the app from its sources. With `live`, open pages display each change at once. */
export async function serveAppSources(server: FastifyInstance, port: number, live: boolean): Promise<void> {
  const { createServer } = await import('vite')
  const vite = await createServer({
    // A cache folder for each port, because several servers may run from these sources at the same time
    cacheDir: `node_modules/.vite/${port}`,
    plugins: [reloadOnChange(live)],
    server: {
      middlewareMode: true,
      // No other website may read the sources, and only the app's own files are served: not the stored data, keys or
      // the server.
      cors: false,
      fs: { allow: ['index.html', 'src', 'node_modules'] },
      ws: { server: server.server },
      watch: { ignored: ['**/world/**', '**/dist/**', '**/shots/**', '**/android/**', '**/ios/**'] },
    },
  })
  // Closes the connections of open pages first, because the server waits until none is left.
  server.addHook('preClose', () => vite.close())
  server.setNotFoundHandler((request, reply) => {
    if (isApiRequest(request))
      return reply.code(404).send(NOT_AVAILABLE)
    reply.hijack()
    vite.middlewares(request.raw, reply.raw, () => {
      reply.raw.writeHead(404).end()
    })
  })
}
