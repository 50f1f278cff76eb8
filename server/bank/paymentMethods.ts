import type { Stored } from '../world/collection'
import type { PayChannelConfig } from '@/wire/bank'
import { PAYMENT_METHODS } from '@/wire/bank'
import { defineCollection } from '../world/collection'
import { cardsOf } from './cards'

/** Payment methods that are disabled for everybody */
const settings = defineCollection<Stored & { closed: string[] }>('payChannels')
/** Payment methods that are disabled until `/dev` enables them: not every phone has the app that they need. */
const INITIALLY_DISABLED = ['jlAlipay']

export const globallyDisabledPaymentMethods = (): string[] => settings.get(1)?.closed ?? INITIALLY_DISABLED

export function setDisabledPaymentMethods(closed: string[]): void {
  if (settings.get(1))
    settings.change(1, { closed })
  else
    settings.add({ id: 1, closed })
}

/** Returns the payment methods that aren't disabled; "fastpay" contains the user's bank cards. */
export const listEnabledPaymentMethods = (uid: number): PayChannelConfig[] => PAYMENT_METHODS
  .filter(channel => !globallyDisabledPaymentMethods().includes(channel))
  .map(payType => ({
    payType,
    name: undefined,
    recommend: 0,
    voList: payType === 'fastpay'
      ? cardsOf(uid).map(({ id, bank, last, telephone, isDefault }) => ({ id, bankName: bank, cardNumber: last, phone: telephone, isDefault }))
      : undefined,
  }))
