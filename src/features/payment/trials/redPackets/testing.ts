import type { Payer, PaymentTrial } from '../../testing'
import Big from 'big.js'
import { expect } from 'vitest'
import { POINTS_CATEGORIES } from '@/wire/bank'
import { FORMAT } from '@/wire/formats'
import { pointsLogOf } from '../../../../../server/bank/points'
import { redPacketsOf, takenSharesOf } from '../../../../../server/bank/redPackets'

/**
 * The group in which all simulated users send red packets and take shares. Their apps may be closed between paying for
 * a red packet and posting it.
 */
const GROUP = 1
const packets: number[] = []

async function sendPacket({ app, choices }: Payer): Promise<void> {
  const gfPrice = choices.oneOf(['1', '2.5', '7.77'])
  const remark = String(choices.random())
  const { data } = await app.payment.getGfServiceRate(gfPrice)
  const payPassword = app.encryption.get_encryption('123456')
  const sent = await app.redPacket.sendRedPacket({ type: 0, packetNum: '3', gfPrice, gfPricePay: data.gfPriceEnd, businessId: GROUP, remark, payPassword })
  const content = JSON.stringify({ id: sent.data, userInfo: { id: 0 } })
  await app.message.sendGroupMsg({ groupId: GROUP, content, format: FORMAT.redPacket, title: undefined, uuid: `red packet ${sent.data}` })
  packets.push(sent.data)
}

export const trial: PaymentTrial = {
  async pay(payer) {
    if (!packets.length || payer.choices.chance(0.4))
      return sendPacket(payer)
    const id = payer.choices.oneOf(packets)
    await payer.app.redPacket.getRedPacket(id, GROUP)
  },
  /**
   * Runs when the clock has moved on by more than a day, so all untaken shares were returned. Each user has paid for
   * the taken shares of their red packets, and the fee for each red packet that was posted to the group.
   */
  check({ user }) {
    const moved = pointsLogOf(user.id).filter(({ kind }) => kind === POINTS_CATEGORIES.sentPacket).reduce((sum, line) => sum.plus(line.sum), new Big(0))
    const given = redPacketsOf(user.id).reduce((sum, { id, fee, posted }) =>
      takenSharesOf(id).reduce((all, draw) => all.plus(draw.sum), sum).plus(posted ? fee : 0), new Big(0))
    expect(moved.toFixed(2)).toBe(given.times(-1).toFixed(2))
  },
}
