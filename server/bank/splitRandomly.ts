import { randomInt } from 'node:crypto'
import { RED_PACKET_LIMITS } from '@/wire/redPacket'

const MIN_SHARE = RED_PACKET_LIMITS.least * 100
const MAX_SHARE = RED_PACKET_LIMITS.most * 100

/**
 * Splits a red packet's total (in hundredths of a point) into random shares within the limits. No share is much more
 * than twice the average of the rest, and their order is random, so that being early is no advantage.
 */
export function splitRandomly(total: number, count: number): number[] {
  const shares: number[] = []
  for (let left = total, others = count - 1; others >= 0; others--) {
    const from = Math.max(MIN_SHARE, left - others * MAX_SHARE)
    const to = Math.min(MAX_SHARE, left - others * MIN_SHARE, Math.max(from, Math.floor(left / (others + 1) * 2) - MIN_SHARE))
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
