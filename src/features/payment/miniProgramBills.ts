import type { Bill } from './pay'
import { createAliPayOrderExternalPay, hotelCreateAliPayOrder } from '@/api/payment'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { topPage } from '@/frame/stack/stack'
import { PAYMENT_SPECIES } from '@/wire/bank'

/** A shorter delay would be ignored as a double tap. */
const NAVIGATION_DELAY_MS = 150

/** Creates the order of a purchase in a mini program, by kind of purchase. */
const CREATE_ORDER = { [PAYMENT_SPECIES.hotel]: hotelCreateAliPayOrder, [PAYMENT_SPECIES.idleGoods]: createAliPayOrderExternalPay }
const PROGRAMS = { [PAYMENT_SPECIES.hotel]: MINI_PROGRAMS.hotel, [PAYMENT_SPECIES.idleGoods]: MINI_PROGRAMS.idleGoods }

const isMiniProgramPurchase = (species: number): species is keyof typeof CREATE_ORDER => species in CREATE_ORDER

export const createMiniProgramBill = (species: keyof typeof CREATE_ORDER, prepared: Record<string, unknown>): Pick<Bill, 'order'> =>
  ({ order: paymentType => CREATE_ORDER[species]({ ...prepared, paymentType }) })

/** Reopens the mini program after a payment, whatever its result, if it was closed for it. */
export function returnToMiniProgram(species: number): void {
  if (isMiniProgramPurchase(species) && topPage()?.route.path !== 'pages/mini_program/index')
    setTimeout(get_miniProgram, NAVIGATION_DELAY_MS, PROGRAMS[species])
}
