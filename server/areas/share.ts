import type { FastifyReply } from 'fastify'
import type { Routes } from '../kernel'

/** Somebody follows a shared link, or scans it with a camera: the app opens and reads from its address what was meant. */
export function share(route: Routes) {
  // The bare address stands on the app's own poster.
  for (const address of ['/share', '/share/*'])
    route.open.get(address, ({ request, reply }): FastifyReply => reply.redirect(`/${new URL(request.url, 'http://any').search}`))
}
