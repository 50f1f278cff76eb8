import type { FastifyInstance } from 'fastify'
import { statfsSync } from 'node:fs'
import { filesFolder } from './store'

/** The journal goes on with it: below this nothing new is taken. */
const RESERVE = 100 * 1024 * 1024
const READING = ['GET', 'HEAD', 'OPTIONS']

export const disk = {
  free(): number {
    const { bavail, bsize } = statfsSync(filesFolder())
    return bavail * bsize
  },
}

/** Says beforehand that there is no room: what began and found none would be half done. The panel may still make some. */
export function refuseWhenFull(server: FastifyInstance): void {
  server.addHook('onRequest', async ({ method, headers, routeOptions }, reply) => {
    const writes = !READING.includes(method) && !routeOptions.url?.startsWith('/dev')
    if (writes && disk.free() - Number(headers['content-length'] ?? 0) < RESERVE)
      return reply.send({ code: 500, message: '服务器存储空间不足，请稍后再试' })
  })
}
