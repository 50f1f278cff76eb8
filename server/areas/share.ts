import type { FastifyReply } from 'fastify'
import type { Routes } from '../kernel'

/** Redirects shared links and scanned codes to the app, which finds out from the query what to display. */
export function shareLinkRedirectRoutes(route: Routes) {
  // Links on the app's posters have nothing between `/share` and the query.
  for (const address of ['/share', '/share/*'])
    route.open.get(address, ({ request, reply }): FastifyReply => reply.redirect(`/${new URL(request.url, 'http://any').search}`))
}
