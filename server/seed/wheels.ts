import { DAY_MS } from '@/common/time/time'
import { DURATION_DAYS, TARGET_INGOTS, TARGET_POINTS } from '@/wire/wheelRules'
import { now } from '../clock'
import { CARDS, getOrCreateWheel } from '../promotions/wheel'
import { wheels } from '../world/wheels'

/** Id of the user whose wheel of fortune the sample mini program shares, see `server/areas/appletInfo.ts` */
const PLAYER = 1
/** Ids of users who have collected all cards of their wheel, and how many days ago */
const WINNERS = [[9, 12], [5, 9], [7, 6], [3, 4], [8, 2]] as const

export function seedWheelGamesOfUsers(): void {
  getOrCreateWheel(PLAYER)
  for (const [uid, days] of WINNERS) {
    const won = now() - days * DAY_MS
    wheels.add({ uid, begun: won - DAY_MS, until: won + (DURATION_DAYS - 1) * DAY_MS, score: TARGET_POINTS, ingots: TARGET_INGOTS, cards: CARDS.map(() => 1), spins: 0, watched: 0, won })
  }
}
