/*
 * Lets pages from two fixed origins read the server's replies: a hook adds the CORS headers for
 * them and answers their preflights itself. Requests with another origin, or none, pass through
 * unchanged.
 */
import type { FastifyInstance } from 'fastify'

/** The origins of the app's pages in the Android and iOS apps */
const NATIVE_ORIGINS = ['https://localhost', 'capacitor://localhost']

export function allowNativeAppOrigins(server: FastifyInstance): void {
  server.addHook('onRequest', async (request, reply) => {
    const { origin } = request.headers
    if (!origin || !NATIVE_ORIGINS.includes(origin))
      return
    reply.headers({ 'access-control-allow-origin': origin, 'access-control-expose-headers': 'date, content-encoding' })
    if (request.method === 'OPTIONS') {
      // Sending the reply in the hook ends the request, so no route has to handle OPTIONS for
      // these origins.
      return reply.headers({
        'access-control-allow-methods': 'GET, POST, PUT, PATCH, DELETE',
        'access-control-allow-headers': request.headers['access-control-request-headers'] ?? '',
        'access-control-max-age': '600',
      }).code(204).send()
    }
  })
}
