import { randomInt } from 'node:crypto'
import { PACKET_LIMITS } from '@/wire/redPacket'

const LEAST = PACKET_LIMITS.least * 100
const MOST = PACKET_LIMITS.most * 100

/**
 * Splits hundredths at random: none below the least share, none above the largest, and all of it given out. What one can
 * get is about twice the mean of what is left, so that nobody gains by being early.
 */
export function luckyShares(total: number, count: number): number[] {
  const shares: number[] = []
  for (let left = total, others = count - 1; others >= 0; others--) {
    const from = Math.max(LEAST, left - others * MOST)
    const to = Math.min(MOST, left - others * LEAST, Math.max(from, Math.floor(left / (others + 1) * 2) - LEAST))
    const share = others ? randomInt(from, to + 1) : left
    shares.push(share)
    left -= share
  }
  for (let place = shares.length - 1; place > 0; place--) {
    const other = randomInt(place + 1);
    [shares[place], shares[other]] = [shares[other], shares[place]]
  }
  return shares
}
