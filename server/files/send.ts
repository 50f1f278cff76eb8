import type { FastifyReply } from 'fastify'
import type { StoredFile } from './store'
import { filesFolder } from './store'

/** What a browser may show; anything else is only offered for saving. A drawing isn't among it: it may hold a picture of any size. */
const SHOWN = /^(?:image\/(?:png|jpeg|gif|webp|avif|bmp|hei[cf])|audio\/[\w.+-]+|video\/[\w.+-]+)$/
/** Whatever a file holds, it runs nothing in the app's name. */
export const HARMLESS = {
  'content-security-policy': 'default-src \'none\'; style-src \'unsafe-inline\'; sandbox',
  'x-content-type-options': 'nosniff',
  'access-control-allow-origin': '*',
}

export function sendStored(reply: FastifyReply, { id, type, isHuge }: Readonly<StoredFile>): FastifyReply {
  // So asks a page that would show it.
  if (isHuge && reply.request.headers.accept?.startsWith('image/'))
    return reply.code(404).send({ code: 404, message: '图片尺寸过大' })
  const shown = SHOWN.test(type)
  reply.headers(HARMLESS)
  if (!shown)
    reply.header('content-disposition', 'attachment')
  return reply.type(shown ? type : 'application/octet-stream')
    .sendFile(String(id), filesFolder(), { contentType: false, cacheControl: false })
}
