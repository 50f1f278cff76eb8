import type { Payer, Trial } from '../../testing'
import Big from 'big.js'
import { expect } from 'vitest'
import { POINTS } from '@/wire/bank'
import { FORMAT } from '@/wire/formats'
import { pointsLinesOf } from '../../../../../server/bank/points'
import { drawsOf, packetsOf } from '../../../../../server/bank/redPackets'

/** Everybody gives to the group and takes from it; the app may be closed between the payment and the message. */
const GROUP = 1
const packets: number[] = []

async function give({ app, choices }: Payer): Promise<void> {
  const gfPrice = choices.oneOf(['1', '2.5', '7.77'])
  const remark = String(choices.random())
  const { data } = await app.payment.getGfServiceRate(gfPrice)
  const payPassword = app.encryption.get_encryption('123456')
  const sent = await app.redPacket.sendRedPacket({ type: 0, packetNum: '3', gfPrice, gfPricePay: data.gfPriceEnd, businessId: GROUP, remark, payPassword })
  const content = JSON.stringify({ id: sent.data, userInfo: { id: 0 } })
  await app.message.sendGroupMsg({ groupId: GROUP, content, format: FORMAT.redPacket, title: undefined, uuid: `red packet ${sent.data}` })
  packets.push(sent.data)
}

export const trial: Trial = {
  async pay(payer) {
    if (!packets.length || payer.choices.chance(0.4))
      return give(payer)
    const id = payer.choices.oneOf(packets)
    await payer.app.redPacket.getRedPacket(id, GROUP)
  },
  /** A day later all has arrived or come back: what left is what was taken by others, and a fee for what appeared. */
  check({ user }) {
    const moved = pointsLinesOf(user.id).filter(({ kind }) => kind === POINTS.sentPacket).reduce((sum, line) => sum.plus(line.sum), new Big(0))
    const given = packetsOf(user.id).reduce((sum, { id, fee, posted }) =>
      drawsOf(id).reduce((all, draw) => all.plus(draw.sum), sum).plus(posted ? fee : 0), new Big(0))
    expect(moved.toFixed(2)).toBe(given.times(-1).toFixed(2))
  },
}
