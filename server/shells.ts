import type { FastifyInstance } from 'fastify'

/** On a phone the app's pages have an address of their own, and this server is another place to them. */
const SHELLS = ['https://localhost', 'capacitor://localhost']

export function admitShells(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers
    if (!origin || !SHELLS.includes(origin))
      return
    reply.headers({ 'access-control-allow-origin': origin, 'access-control-expose-headers': 'date, content-encoding' })
    if (request.method === 'OPTIONS') {
      return reply.headers({
        'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
        'access-control-allow-headers': request.headers['access-control-request-headers'] ?? '',
        'access-control-max-age': '600',
      }).code(204).send()
    }
  })
}
