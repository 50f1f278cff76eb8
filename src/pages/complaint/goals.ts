import type { ComplaintGoal } from '@/wire/complaint'

/** The word for a complaint and its subject, by the kind of complaint */
const GOAL_TEXTS = [
  { word: '投诉', object: '账号' },
  { word: '投诉', object: '账号' },
  { word: '举报', object: '商家' },
  { word: '举报', object: '直播' },
]

export function parseComplaintGoal(text = ''): { goal: ComplaintGoal, word: string, object: string } {
  const goal = (GOAL_TEXTS[Number(text)] ? Number(text) : 0) as ComplaintGoal
  return { goal, ...GOAL_TEXTS[goal] }
}
