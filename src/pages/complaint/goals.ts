import type { ComplaintGoal } from '@/wire/complaint'

/**
 * By the number of the complaint's goal: the word for "complaint" or "report", and the word for what it is about
 * (account, merchant or live room)
 */
const GOAL_TEXTS = [
  { word: '投诉', object: '账号' },
  { word: '投诉', object: '账号' },
  { word: '举报', object: '商家' },
  { word: '举报', object: '直播' },
]

export function parseGoalWithTexts(text = ''): { goal: ComplaintGoal, word: string, object: string } {
  const goal = (GOAL_TEXTS[Number(text)] ? Number(text) : 0) as ComplaintGoal
  return { goal, ...GOAL_TEXTS[goal] }
}
