import type { FontSizeStep } from './fontSizes'
import { getItem, setItem } from './cache'
import { fontSizeStep, fontSizeStyle } from './fontSizes'
import { useRoot } from './root'

/** Takes over what other pages have stored since: each new page shows it. */
export function readPreferences(): void {
  const root = useRoot()
  root.kvt_user = getItem('kvt_user') ?? { kvtUsername: '' }
  root.kvt_vip_user = getItem('kvt_vip_user') ?? { autoDays: 0 }
  root.is_teenagers = getItem('teenagers') ?? false
  root.page_font_size = getItem('page_font_size') ?? 'page_font_size'
  root.title_font_size = getItem('title_font_size') ?? 'title_font_size'
  root.content_font_size = getItem('content_font_size') ?? 'content_font_size'
  for (const [name, value] of Object.entries(fontSizeStyle(fontSizeStep(root.page_font_size))))
    document.documentElement.style.setProperty(name, value)
}

/** The size belongs to the device: whoever signs in next reads with it too. */
export function setFontSize({ ending }: FontSizeStep): void {
  for (const name of ['page_font_size', 'title_font_size', 'content_font_size'] as const)
    setItem(name, name + ending)
  readPreferences()
}

/** Hides what isn't for young people. */
export function setTeenagers(on: boolean): void {
  setItem('teenagers', on)
  useRoot().is_teenagers = on
}
