import { writeClipboard } from '@/platform/clipboard'
import { hint_text } from '../overlays'

/** Copies a text to the clipboard and shows whether that worked. "&amp;" is copied as "&", as it is displayed. */
export async function copy_text(value: unknown): Promise<void> {
  try {
    await writeClipboard(String(value).replaceAll('&amp;', '&'))
    hint_text('已复制到粘贴板', 'success')
  }
  catch (error) {
    console.debug('clipboard', error)
    hint_text('复制失败')
  }
}
