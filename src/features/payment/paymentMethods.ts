import type { PayChannelConfig, PaymentMethod, QuickPayCard } from '@/wire/bank'
import { payConfigList } from '@/api/payment'
import { getRunningVersionCode } from '@/platform/appVersion'
import { PAYMENT_METHODS } from '@/wire/bank'

export interface PaymentMethodRow {
  id: PaymentMethod
  name: string
}

/** The payment methods for a kind of purchase, and which of them is preselected */
export interface PaymentMethods {
  rows: PaymentMethodRow[]
  /** The user's bank cards; undefined where paying by card isn't possible */
  cards?: QuickPayCard[]
  chosen?: PaymentMethod
  card: number
  recommended?: PaymentMethod
}

const NAMES = { alipay: '支付宝支付', jlAlipay: '嘉联支付宝支付', wxpay: '微信支付' }

const isSupported = (config: PayChannelConfig): config is PayChannelConfig & { payType: PaymentMethod } => PAYMENT_METHODS.includes(config.payType as PaymentMethod)

/**
 * Lists the payment methods that the app supports. Preselects paying by card if the user has cards, otherwise the first
 * method. Recommends the first method, unless the server recommends paying by card.
 */
function createPaymentMethods(list: PayChannelConfig[], earlierCard = 0): PaymentMethods {
  const supportedMethods = list.filter(isSupported)
  const cardPayment = supportedMethods.find(({ payType }) => payType === 'fastpay')
  const cards = cardPayment?.voList ?? []
  const defaultCard = cards.findLastIndex(({ isDefault }) => isDefault)
  return {
    rows: supportedMethods.flatMap(({ payType, name }) => payType === 'fastpay' ? [] : [{ id: payType, name: name || NAMES[payType] }]),
    cards: cardPayment && cards,
    chosen: cards.length ? 'fastpay' : supportedMethods[0]?.payType,
    card: defaultCard >= 0 ? defaultCard : earlierCard < cards.length ? earlierCard : 0,
    recommended: cardPayment?.recommend === 1 ? 'fastpay' : supportedMethods[0]?.payType,
  }
}

/**
 * Loads the payment methods for a kind of purchase; undefined if the server has no list for it. `previousCard` stays
 * selected if no card is the default.
 */
export async function loadPaymentMethods(species: number, previousCard: number): Promise<PaymentMethods | undefined> {
  const { data } = await payConfigList(species, await getRunningVersionCode())
  return data && createPaymentMethods(data, previousCard)
}
