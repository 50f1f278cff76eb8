import type { PayChannelConfig, PaymentMethod, QuickPayCard } from '@/wire/bank'
import { payConfigList } from '@/api/payment'
import { installedVersion } from '@/platform/appVersion'
import { PAYMENT_METHODS } from '@/wire/bank'

export interface PaymentMethodRow {
  id: PaymentMethod
  name: string
}

/** The available payment methods and the preselected one */
export interface PaymentMethods {
  rows: PaymentMethodRow[]
  /** Undefined where paying by card isn't possible */
  cards?: QuickPayCard[]
  chosen?: PaymentMethod
  card: number
  recommended?: PaymentMethod
}

const NAMES = { alipay: '支付宝支付', jlAlipay: '嘉联支付宝支付', wxpay: '微信支付' }

const isKnown = (config: PayChannelConfig): config is PayChannelConfig & { payType: PaymentMethod } => PAYMENT_METHODS.includes(config.payType as PaymentMethod)

/** Preselects and recommends the first method, unless the user has cards or the server recommends paying by card. */
function createPaymentMethods(list: PayChannelConfig[], earlierCard = 0): PaymentMethods {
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

/** Loads the payment methods for a kind of purchase; undefined if the server has no list for it. */
export async function loadPaymentMethods(species: number, previousCard: number): Promise<PaymentMethods | undefined> {
  const { data } = await payConfigList(species, await installedVersion())
  return data && createPaymentMethods(data, previousCard)
}
