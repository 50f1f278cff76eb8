/*
 * Runs the menu of a picture that is viewed large: one entry looks for a QR code, the other saves
 * to the album. The caller passes in `close`, which is called only after a code was found or the
 * file was saved; after an error the picture stays open under the message.
 */
import { PERMISSION_CARD_INDEX, withPermission } from '@/frame/above/permissions'
import { hint_text, showActionSheet, toast, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { savePicture } from '@/platform/album'
import { readQrCodeFromPicture } from '@/platform/qrCodes'
import { openScannedCode } from '@/session/links/links'

async function findQrCode(address: string): Promise<string | undefined> {
  const reply = await fetch(address)
  return reply.ok ? readQrCodeFromPicture(await reply.blob()) : undefined
}

async function save(address: string, close: () => void): Promise<void> {
  await withPermission(PERMISSION_CARD_INDEX.photos, async () => {
    // Takes the last part of the path as file name, without query or fragment: `/x/cat.png#top`
    // becomes `cat.png`.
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

/**
 * Shows the menu for a long press on a picture: scan its QR code, or save it to the album. `close` closes the picture
 * when that has succeeded.
 */
export async function showPictureMenu(address: string, close: () => void): Promise<void> {
  const chosen = await showActionSheet(['识别二维码', '保存到相册'])
  if (chosen === 1)
    return save(address, close)
  // Anything but the two entries, such as a dismissed menu, ends here without a message.
  if (chosen !== 0)
    return
  const canContinue = createStillOnPageCheck()
  // A failed request counts as a picture without a code, so both end in the same toast.
  const text = await withLoadingMask('识别中...', findQrCode(address).catch(() => undefined))
  if (!text)
    return toast('无效二维码')
  // The user may have left during the scan; opening the result then would interrupt another page.
  if (!await canContinue())
    return
  close()
  await openScannedCode(text)
}
