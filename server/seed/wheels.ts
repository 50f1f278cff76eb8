import { DAY_MS } from '@/common/time/time'
import { INGOTS, LASTS_DAYS, TARGET } from '@/wire/wheelRules'
import { now } from '../clock'
import { CARDS, wheelOf } from '../promotions/wheel'
import { wheels } from '../world/wheels'

/** Whose wheel the local wheel service shares (`server/areas/appletInfo.ts`) */
const PLAYER = 1
/** Who has collected everything, and how many days ago */
const WINNERS = [[9, 12], [5, 9], [7, 6], [3, 4], [8, 2]] as const

export function seedWheels(): void {
  wheelOf(PLAYER)
  for (const [uid, days] of WINNERS) {
    const won = now() - days * DAY_MS
    wheels.add({ uid, begun: won - DAY_MS, until: won + (LASTS_DAYS - 1) * DAY_MS, score: TARGET, ingots: INGOTS, cards: CARDS.map(() => 1), spins: 0, watched: 0, won })
  }
}
