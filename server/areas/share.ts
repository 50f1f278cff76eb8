import type { FastifyReply } from 'fastify'
import type { Routes } from '../kernel'

/** Opens the app for a shared link or a scanned code. The app finds out from the query what to display. */
export function shareLinkRoutes(route: Routes) {
  // The app's poster has the URL without a path.
  for (const address of ['/share', '/share/*'])
    route.open.get(address, ({ request, reply }): FastifyReply => reply.redirect(`/${new URL(request.url, 'http://any').search}`))
}
