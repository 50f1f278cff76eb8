import { toast } from '@/frame/overlays'
import { usePage } from '@/frame/page'

const CLOSE_DELAY_MS = 800

/** Returns the URL if it's a web address; otherwise shows a message and closes the page. */
export function ensureWebUrlOrClosePage(text = ''): string | undefined {
  const page = usePage()
  if (/^https?:\/\/[^/]/i.test(text))
    return text
  toast('参数错误：无效的地址')
  page.after(CLOSE_DELAY_MS, page.close)
}
