import { CARD, withPermission } from '@/frame/above/permissions'
import { hint_text, whileLoading } from '@/frame/overlays'
import { savePicture } from '@/platform/album'

/** The user sees the picture land before he reads that it has. */
const SAY_AFTER_MS = 1000

/** Saves what a page has drawn, given as a data address, into the album. */
export async function saveBase64Img(address: string): Promise<void> {
  await withPermission(CARD.photos, async () => {
    try {
      await savePicture(address, `${Date.now()}.png`)
    }
    catch (error) {
      console.debug('album', error)
      return hint_text('保存失败，请重试')
    }
    await new Promise(resolve => setTimeout(resolve, SAY_AFTER_MS))
    hint_text('已保存到相册', 'success')
  })
}

const SHARP = 2

/** Saves a part of a page as it stands there. */
export async function savePoster(element: HTMLElement): Promise<void> {
  const address = await whileLoading('生成中...', import('html-to-image').then(({ toPng }) => toPng(element, { pixelRatio: SHARP })))
  await saveBase64Img(address)
}
