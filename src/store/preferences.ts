import { getItem } from './cache'
import { useRoot } from './root'

/** The chosen size against the standard one */
const SCALES: Record<string, number> = {
  page_font_size_min: 0.875,
  page_font_size_max: 1.125,
  page_font_size_max_plus: 1.25,
  page_font_size_max_plus_pro: 1.375,
  page_font_size_max_plus_pro_x: 1.625,
}

/** Takes over what other pages have stored since: each new page shows it. */
export function readPreferences(): void {
  const root = useRoot()
  root.kvt_user = getItem('kvt_user') ?? { kvtUsername: '' }
  root.kvt_vip_user = getItem('kvt_vip_user') ?? { autoDays: 0 }
  root.is_teenagers = getItem('teenagers') ?? false
  root.page_font_size = getItem('page_font_size') ?? 'page_font_size'
  root.title_font_size = getItem('title_font_size') ?? 'title_font_size'
  root.content_font_size = getItem('content_font_size') ?? 'content_font_size'
  document.documentElement.style.setProperty('--scale', String(SCALES[root.page_font_size] ?? 1))
}
