import { inRem } from '@/common/rpx'

/** One of the sizes that people choose from: what chats say, their titles, and the words around them, in rpx */
export interface FontSizeStep {
  id: number
  label: string
  /** Ends the three names under which the choice is stored. */
  ending: string
  page: number
  title: number
  content: number
}

const STANDARD = 2
/** Smaller letters can't be read on a small phone. */
const SMALLEST = '12px'
const LINE_SPACE = 18

export const fontSizeSteps: FontSizeStep[] = [
  { id: 1, label: '小', ending: '_min', page: 28, title: 28, content: 24 },
  { id: 2, label: '标准', ending: '', page: 32, title: 32, content: 28 },
  { id: 3, label: '大', ending: '_max', page: 38, title: 36, content: 32 },
  { id: 4, label: '偏大', ending: '_max_plus', page: 44, title: 40, content: 36 },
  { id: 5, label: '特大', ending: '_max_plus_pro', page: 50, title: 44, content: 40 },
  { id: 6, label: '超大', ending: '_max_plus_pro_x', page: 60, title: 52, content: 48 },
]

const standard = fontSizeSteps[STANDARD - 1]

export function fontSizeStep(stored: string): FontSizeStep {
  return fontSizeSteps.find(({ ending }) => stored === `page_font_size${ending}`) ?? standard
}

export const letters = (size: number) => `max(${SMALLEST}, ${inRem(size)})`

/** What the style sheet reads: everything grows with the titles, chats a little more. */
export function fontSizeStyle({ page, title, content }: FontSizeStep): Record<string, string> {
  return {
    '--scale': String(title / standard.title),
    '--size-said': letters(page),
    '--line-said': inRem(page + LINE_SPACE),
    '--size-told': letters(content),
  }
}
