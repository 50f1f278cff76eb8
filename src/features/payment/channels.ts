import type { PayChannel, PayChannelConfig, QuickPayCard } from '@/wire/bank'
import { payConfigList } from '@/api/payment'
import { installedVersion } from '@/platform/appVersion'
import { CHANNELS } from '@/wire/bank'

export interface ChannelRow {
  id: PayChannel
  name: string
}

/** What can be paid with, and what is chosen at first */
export interface Channels {
  rows: ChannelRow[]
  /** Missing where cards can't be paid with */
  cards?: QuickPayCard[]
  chosen?: PayChannel
  card: number
  recommended?: PayChannel
}

const NAMES = { alipay: '支付宝支付', jlAlipay: '嘉联支付宝支付', wxpay: '微信支付' }

const isKnown = (config: PayChannelConfig): config is PayChannelConfig & { payType: PayChannel } => CHANNELS.includes(config.payType as PayChannel)

/** The first channel is chosen and recommended, unless there are cards to pay with, or the server recommends them. */
function arrange(list: PayChannelConfig[], earlierCard = 0): Channels {
  const known = list.filter(isKnown)
  const quick = known.find(({ payType }) => payType === 'fastpay')
  const cards = quick?.voList ?? []
  const byDefault = cards.findLastIndex(({ isDefault }) => isDefault)
  return {
    rows: known.flatMap(({ payType, name }) => payType === 'fastpay' ? [] : [{ id: payType, name: name || NAMES[payType] }]),
    cards: quick && cards,
    chosen: cards.length ? 'fastpay' : known[0]?.payType,
    card: byDefault >= 0 ? byDefault : earlierCard < cards.length ? earlierCard : 0,
    recommended: quick?.recommend === 1 ? 'fastpay' : known[0]?.payType,
  }
}

/** Nothing where the server says nothing of channels */
export async function loadChannels(species: number, earlierCard: number): Promise<Channels | undefined> {
  const { data } = await payConfigList(species, await installedVersion())
  return data && arrange(data, earlierCard)
}
