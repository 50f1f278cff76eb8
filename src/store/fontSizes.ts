import { rpxToReadableFontSize, rpxToRem } from '@/common/rpx'

/** A text size to choose, in rpx: `page` for messages, `title` for titles, `content` for secondary text */
export interface FontSizeStep {
  id: number
  label: string
  /** What identifies this size at the end of the saved settings: "_max" in "page_font_size_max" */
  suffix: string
  page: number
  title: number
  content: number
}

const STANDARD = 2
const LINE_SPACING = 18

export const fontSizeSteps: FontSizeStep[] = [
  { id: 1, label: '小', suffix: '_min', page: 28, title: 28, content: 24 },
  { id: 2, label: '标准', suffix: '', page: 32, title: 32, content: 28 },
  { id: 3, label: '大', suffix: '_max', page: 38, title: 36, content: 32 },
  { id: 4, label: '偏大', suffix: '_max_plus', page: 44, title: 40, content: 36 },
  { id: 5, label: '特大', suffix: '_max_plus_pro', page: 50, title: 44, content: 40 },
  { id: 6, label: '超大', suffix: '_max_plus_pro_x', page: 60, title: 52, content: 48 },
]

const standard = fontSizeSteps[STANDARD - 1]

export function findFontSizeStep(stored: string): FontSizeStep {
  return fontSizeSteps.find(({ suffix }) => stored === `page_font_size${suffix}`) ?? standard
}

/** Creates the CSS variables of a text size: everything scales with the titles, messages slightly more. */
export function createFontSizeVariables({ page, title, content }: FontSizeStep): Record<string, string> {
  return {
    '--scale': String(title / standard.title),
    '--size-message': rpxToReadableFontSize(page),
    '--line-message': rpxToRem(page + LINE_SPACING),
    '--size-details': rpxToReadableFontSize(content),
  }
}
