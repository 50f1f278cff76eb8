import type { FastifyReply } from 'fastify'
import type { StoredFile } from './store'
import { filesFolder } from './store'

/** What a browser may show; anything else is only offered for saving. */
const SHOWN = /^(?:image\/(?:png|jpeg|gif|webp|avif|bmp|hei[cf]|svg\+xml)|audio\/[\w.+-]+|video\/[\w.+-]+)$/
/** Whatever a file holds, it runs nothing in the app's name. */
export const HARMLESS = {
  'content-security-policy': 'default-src \'none\'; style-src \'unsafe-inline\'; sandbox',
  'x-content-type-options': 'nosniff',
  'access-control-allow-origin': '*',
}

export function sendStored(reply: FastifyReply, { id, type }: Readonly<StoredFile>): FastifyReply {
  const shown = SHOWN.test(type)
  reply.headers(HARMLESS)
  if (!shown)
    reply.header('content-disposition', 'attachment')
  return reply.type(shown ? type : 'application/octet-stream')
    .sendFile(String(id), filesFolder(), { contentType: false, cacheControl: false })
}
