import type { SharedLink } from '@/platform/share'
import { canShare, shareLink } from '@/platform/share'
import { copy } from '../core'

/** Shares a link through the system's dialog, or copies it if the browser has none. */
export async function share(link: SharedLink): Promise<void> {
  if (canShare())
    await shareLink(link)
  else
    await copy(link.url, '此浏览器不能直接分享，链接已复制')
}
