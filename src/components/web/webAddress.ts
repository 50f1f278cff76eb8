import { toast } from '@/frame/overlays'
import { usePage } from '@/frame/page'

const LEAVE_MS = 800

/** Only addresses of the web are shown; any other sends the page back with a word. */
export function webAddress(text = ''): string | undefined {
  const page = usePage()
  if (/^https?:\/\/[^/]/i.test(text))
    return text
  toast('参数错误：无效的地址')
  page.after(LEAVE_MS, page.close)
}
