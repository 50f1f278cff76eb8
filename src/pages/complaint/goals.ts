import type { ComplaintGoal } from '@/wire/complaint'

/** What the pages call a complaint, and whom it is about */
const GOALS = [
  { word: '投诉', object: '账号' },
  { word: '投诉', object: '账号' },
  { word: '举报', object: '商家' },
  { word: '举报', object: '直播' },
]

export function readGoal(text = ''): { goal: ComplaintGoal, word: string, object: string } {
  const goal = (GOALS[Number(text)] ? Number(text) : 0) as ComplaintGoal
  return { goal, ...GOALS[goal] }
}
