/*
 * Offers to read the code in a picture or to save the picture to the album. Saving runs under the
 * photo permission; reading fetches the picture and hands the text found to `openScanned`. Both
 * call `close` only once they have succeeded, so a failure leaves the picture open.
 */
import { CARD, withPermission } from '@/frame/above/permissions'
import { fromHere } from '@/frame/fromHere'
import { chooseAction, hint_text, toast, whileLoading } from '@/frame/overlays'
import { savePicture } from '@/platform/album'
import { readCode } from '@/platform/scan'
import { openScanned } from '@/session/links/links'

async function findCode(address: string): Promise<string | undefined> {
  const reply = await fetch(address)
  return reply.ok ? readCode(await reply.blob()) : undefined
}

async function save(address: string, close: () => void): Promise<void> {
  await withPermission(CARD.photos, async () => {
    // Query and fragment are cut first, as they may contain slashes: `/a/b.jpg?x=c/d` gives
    // `b.jpg`.
    const name = address.split(/[?#]/)[0].split('/').at(-1)!
    try {
      await savePicture(address, name)
    }
    catch {
      return hint_text('保存失败，请重试')
    }
    close()
    toast('已保存到相册', 'success')
  })
}

/** What a picture offers on which a finger rests: its code does what a scanned one does. */
export async function actOnPicture(address: string, close: () => void): Promise<void> {
  const chosen = await chooseAction(['识别二维码', '保存到相册'])
  if (chosen === 1)
    return save(address, close)
  if (chosen !== 0)
    return
  // Created before the wait, so that the check afterwards compares with where the user started.
  const isHere = fromHere()
  const text = await whileLoading('识别中...', findCode(address).catch(() => undefined))
  if (!text)
    return toast('无效二维码')
  if (!await isHere())
    return
  close()
  await openScanned(text)
}
