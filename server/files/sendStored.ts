import type { FastifyReply } from 'fastify'
import type { StoredFile } from './store'
import { filesFolder } from './store'

/**
 * File types that browsers may display; all others are downloaded. SVG isn't included, because an SVG file can contain
 * a picture of any size.
 */
const DISPLAYABLE = /^(?:image\/(?:png|jpeg|gif|webp|avif|bmp|hei[cf])|audio\/[\w.+-]+|video\/[\w.+-]+)$/
/** Headers that keep an uploaded file from running scripts on the app's origin */
export const SAFE_HEADERS = {
  'content-security-policy': 'default-src \'none\'; style-src \'unsafe-inline\'; sandbox',
  'x-content-type-options': 'nosniff',
  'access-control-allow-origin': '*',
}

export function sendStoredFile(reply: FastifyReply, { id, type, isHuge }: Readonly<StoredFile>): FastifyReply {
  // A huge picture could crash the page that displays it, so it can only be downloaded. When browsers load a picture
  // for a page, their `Accept` header starts with "image/".
  if (isHuge && reply.request.headers.accept?.startsWith('image/'))
    return reply.code(404).send({ code: 404, message: '图片尺寸过大' })
  const isDisplayable = DISPLAYABLE.test(type)
  reply.headers(SAFE_HEADERS)
  if (!isDisplayable)
    reply.header('content-disposition', 'attachment')
  return reply.type(isDisplayable ? type : 'application/octet-stream')
    .sendFile(String(id), filesFolder(), { contentType: false, cacheControl: false })
}
