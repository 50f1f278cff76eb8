import type { SharedLink } from '@/platform/share'
import { canShare, openSystemShareDialog } from '@/platform/share'
import { copy } from '../core'

/** Shares a link through the system's share dialog, or copies the link if the browser has no such dialog. */
export async function share(link: SharedLink): Promise<void> {
  if (canShare())
    await openSystemShareDialog(link)
  else
    await copy(link.url, '此浏览器不能直接分享，链接已复制')
}
