import type { FontSizeStep } from './fontSizes'
import { getItem, setItem } from './cache'
import { createFontSizeVariables, findFontSizeStep } from './fontSizes'
import { useRoot } from './root'

/** Loads the saved preferences into the store and applies the text size. */
export function applySavedPreferences(): void {
  const root = useRoot()
  root.kvt_user = getItem('kvt_user') ?? { kvtUsername: '' }
  root.kvt_vip_user = getItem('kvt_vip_user') ?? { autoDays: 0 }
  root.is_teenagers = getItem('teenagers') ?? false
  root.page_font_size = getItem('page_font_size') ?? 'page_font_size'
  root.title_font_size = getItem('title_font_size') ?? 'title_font_size'
  root.content_font_size = getItem('content_font_size') ?? 'content_font_size'
  for (const [name, value] of Object.entries(createFontSizeVariables(findFontSizeStep(root.page_font_size))))
    document.documentElement.style.setProperty(name, value)
}

/** Saves and applies the text size. The setting belongs to the device, so it stays when another user signs in. */
export function setFontSize({ suffix }: FontSizeStep): void {
  for (const name of ['page_font_size', 'title_font_size', 'content_font_size'] as const)
    setItem(name, name + suffix)
  applySavedPreferences()
}

export function setTeenagerMode(on: boolean): void {
  setItem('teenagers', on)
  useRoot().is_teenagers = on
}
