import { PERMISSION_CARD_INDEX, withPermission } from '@/frame/above/permissions'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { savePicture } from '@/platform/album'

/** Delay of the message about the saved picture, so that the user sees the system's saving animation first */
const MESSAGE_DELAY_MS = 1000

/** Saves a picture, given as a data URL, to the album, and tells the user whether it worked. */
export async function saveBase64Img(address: string): Promise<void> {
  await withPermission(PERMISSION_CARD_INDEX.photos, async () => {
    try {
      await savePicture(address, `${Date.now()}.png`)
    }
    catch (error) {
      console.debug('album', error)
      return hint_text('保存失败，请重试')
    }
    await new Promise(resolve => setTimeout(resolve, MESSAGE_DELAY_MS))
    hint_text('已保存到相册', 'success')
  })
}

const PIXEL_RATIO = 2

/** Saves an element of the page as a picture to the album, for example a poster with a QR code. */
export async function saveElementAsPicture(element: HTMLElement): Promise<void> {
  // Otherwise WebKit would draw the element before it has decoded the pictures inside.
  element.querySelectorAll('img').forEach(picture => picture.decoding = 'sync')
  const address = await withLoadingMask('生成中...', import('html-to-image').then(({ toPng }) => toPng(element, { pixelRatio: PIXEL_RATIO })))
  await saveBase64Img(address)
}
