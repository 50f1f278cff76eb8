import type { FastifyInstance } from 'fastify'
import { statfsSync } from 'node:fs'
import { filesFolder } from './store'

/** Disk space in bytes that writing requests must leave free, so that the server can still store its other data */
const MIN_FREE_BYTES = 100 * 1024 * 1024
const READ_METHODS = ['GET', 'HEAD', 'OPTIONS']

export const disk = {
  free(): number {
    const { bavail, bsize } = statfsSync(filesFolder())
    return bavail * bsize
  },
}

/**
 * Registers a hook that rejects all requests except reading ones when the disk is almost full, before they fail
 * halfway. `/dev` still works, so that data can be deleted there.
 */
export function rejectWritesWhenDiskFull(server: FastifyInstance): void {
  server.addHook('onRequest', async ({ method, headers, routeOptions }, reply) => {
    const writes = !READ_METHODS.includes(method) && !routeOptions.url?.startsWith('/dev')
    if (writes && disk.free() - Number(headers['content-length'] ?? 0) < MIN_FREE_BYTES)
      return reply.send({ code: 500, message: '服务器存储空间不足，请稍后再试' })
  })
}
