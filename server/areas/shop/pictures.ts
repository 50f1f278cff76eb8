/*
 * Accepts uploaded pictures, stores them in a private folder under random names, and answers with
 * signed URLs. The second route serves a picture from that folder to whoever presents a valid
 * signature for its name. The two routes share no state: what connects them is the folder and the
 * signature, which the first creates and the second verifies.
 */
import type { FastifyReply } from 'fastify'
import type { Routes } from '../../kernel'
import type { ShopPicture } from '@/wire/upload'
import { randomUUID } from 'node:crypto'
import { siteinfo } from '@/config/siteinfo'
import { sendStoredFile } from '../../files/sendStored'
import { discardUpload, findFile, saveUploadToTempFile, storeOrReplaceFile } from '../../files/store'
import { Refusal } from '../../refusal'
import { createSignedPictureUrl, isValidPictureSignature, PRIVATE_FOLDER } from '../../shop/pictures'

const MAX_PICTURES = 9

/** Stores pictures from buyers and sellers, such as documents, and serves them only to those who have a signed URL. */
export function privateShopPictureRoutes(route: Routes) {
  route.post('/base/pic/uploadImg', async (context): Promise<ShopPicture[]> => {
    const { request, actor } = context
    if (!request.isMultipart())
      throw new Refusal('请选择图片')
    const data: ShopPicture[] = []
    // Handles the parts one after another, as they arrive. The size limit is in bytes: an
    // `img_size` of 5 would allow 5,242,880.
    for await (const part of request.files({ limits: { files: MAX_PICTURES, fileSize: siteinfo.img_size * 1024 * 1024 } })) {
      const file = await saveUploadToTempFile(part)
      if (!file.type.startsWith('image/')) {
        // The temporary file exists already, so it must be discarded before the error ends the
        // request.
        discardUpload(file)
        throw new Refusal('请选择图片')
      }
      const { name } = storeOrReplaceFile(file, PRIVATE_FOLDER, randomUUID(), actor)
      data.push({ picUrl: createSignedPictureUrl(context, name) })
    }
    return data
  })

  route.open.get('/picture/:name', ({ fields, reply }): FastifyReply => {
    const name = fields.text('name')
    // Looks for the file only if the signature is valid. A wrong signature and a missing file lead
    // to the same 404.
    const file = isValidPictureSignature(name, fields.number('until', 0), fields.text('signature', '')) && findFile(PRIVATE_FOLDER, name)
    // Lets the browser keep the picture for an hour, but `private` forbids shared caches to store
    // it.
    reply.header('cache-control', 'private, max-age=3600')
    return file ? sendStoredFile(reply, file) : reply.code(404).send({ code: 404, message: '文件不存在' })
  })
}
