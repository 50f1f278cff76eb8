import type { FastifyReply } from 'fastify'
import type { Routes } from '../kernel'
import { readFileSync } from 'node:fs'

const page = (name: string) => readFileSync(new URL(`../sites/${name === 'robots' ? 'robots' : 'site'}.html`, import.meta.url))

/** Serves simple pages in place of other websites that the app opens, such as the news. */
export function simulatedSiteRoutes(route: Routes) {
  route.open.get('/site/:name', ({ reply, fields }): FastifyReply => reply.type('text/html; charset=utf-8').send(page(fields.text('name'))))
}
