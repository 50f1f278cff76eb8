import type { ComplaintGoal } from '@/wire/complaint'

/**
 * The words for a complaint, by what it is about (`ComplaintGoal`): "complaint" or "report", and "account", "merchant"
 * or "live room"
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
