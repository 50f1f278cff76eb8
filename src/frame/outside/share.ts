import type { SharedLink } from '@/platform/share'
import { canShare, shareLink } from '@/platform/share'
import { copy } from '../core'

/** Hands a link to another app. Where a browser can't do that, the user does it with the copied link. */
export async function share(link: SharedLink): Promise<void> {
  if (canShare())
    await shareLink(link)
  else
    await copy(link.url, '此浏览器不能直接分享，链接已复制')
}
