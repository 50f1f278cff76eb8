import type { FastifyReply } from 'fastify'
import type { Routes } from '../../kernel'
import type { ShopPicture } from '@/wire/upload'
import { randomUUID } from 'node:crypto'
import { siteinfo } from '@/config/siteinfo'
import { sendStored } from '../../files/send'
import { discard, findFile, keep, receive } from '../../files/store'
import { Refusal } from '../../refusal'
import { maySee, ownAddress, PRIVATE } from '../../shop/pictures'

const MOST = 9

export function shopPictures(route: Routes) {
  route.post('/base/pic/uploadImg', async (call): Promise<ShopPicture[]> => {
    const { request, actor } = call
    if (!request.isMultipart())
      throw new Refusal('请选择图片')
    const data: ShopPicture[] = []
    for await (const part of request.files({ limits: { files: MOST, fileSize: siteinfo.img_size * 1024 * 1024 } })) {
      const file = await receive(part)
      if (!file.type.startsWith('image/')) {
        discard(file)
        throw new Refusal('请选择图片')
      }
      const { name } = keep(file, PRIVATE, randomUUID(), actor)
      data.push({ picUrl: ownAddress(call, name) })
    }
    return data
  })

  route.open.get('/picture/:name', ({ fields, reply }): FastifyReply => {
    const name = fields.text('name')
    const file = maySee(name, fields.number('until', 0), fields.text('signature', '')) && findFile(PRIVATE, name)
    reply.header('cache-control', 'private, max-age=3600')
    return file ? sendStored(reply, file) : reply.code(404).send({ code: 404, message: '文件不存在' })
  })
}
