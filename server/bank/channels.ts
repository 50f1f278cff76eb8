/*
 * Keeps one list of closed payment channels for all users, in a single record with id 1, and
 * derives from it the channels offered to a user, with saved cards listed under `fastpay`.
 */
import type { Stored } from '../world/collection'
import type { PayChannelConfig } from '@/wire/bank'
import { CHANNELS } from '@/wire/bank'
import { collection } from '../world/collection'
import { cardsOf } from './cards'

/** Channels that are closed for now, for everybody */
const settings = collection<Stored & { closed: string[] }>('payChannels')
/** It leads to a service that isn't on every phone. */
const CLOSED_AT_FIRST = ['jlAlipay']

/**
 * A stored empty list counts too and opens every channel; the initial list applies only while no
 * record exists.
 */
export const closedChannels = (): string[] => settings.get(1)?.closed ?? CLOSED_AT_FIRST

export function closeChannels(closed: string[]): void {
  if (settings.get(1))
    settings.change(1, { closed })
  else
    settings.add({ id: 1, closed })
}

export const channelsFor = (uid: number): PayChannelConfig[] => CHANNELS
  .filter(channel => !closedChannels().includes(channel))
  .map(payType => ({
    payType,
    name: undefined,
    recommend: 0,
    voList: payType === 'fastpay'
      ? cardsOf(uid).map(({ id, bank, last, telephone, isDefault }) => ({ id, bankName: bank, cardNumber: last, phone: telephone, isDefault }))
      : undefined,
  }))
