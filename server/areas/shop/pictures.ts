import type { Routes } from '../../kernel'
import type { ShopPicture } from '@/wire/upload'
import { randomUUID } from 'node:crypto'
import process from 'node:process'
import { siteinfo } from '@/config/siteinfo'
import { addressOf } from '../../files/addresses'
import { discard, keep, receive } from '../../files/store'
import { Refusal } from '../../refusal'

const MOST = 9
const NOBODY = { id: 0 }

/** The shop is a server of its own: it knows the app, not the user, and says success by 0. */
export function shopPictures(route: Routes) {
  route.open.post('/base/pic/uploadImg', async (visit): Promise<ShopPicture[]> => {
    const { request } = visit
    const isShopApp = (request.headers.authorization ?? '') === (process.env.VITE_SHOP_AUTHORIZATION ?? '')
    if (!isShopApp || !request.isMultipart())
      throw new Refusal('无权上传该文件')
    const data: ShopPicture[] = []
    for await (const part of request.files({ limits: { files: MOST, fileSize: siteinfo.img_size * 1024 * 1024 } })) {
      const file = await receive(part)
      if (!file.type.startsWith('image/')) {
        discard(file)
        throw new Refusal('请选择图片')
      }
      const { name } = keep(file, 'shop', randomUUID(), NOBODY)
      data.push({ picUrl: addressOf(visit, 'shop', name) })
    }
    return data
  })
}
