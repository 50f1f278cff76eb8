import type { Bill } from './pay'
import { createAliPayOrderExternalPay, hotelCreateAliPayOrder } from '@/api/payment'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { topPage } from '@/frame/stack/stack'
import { SPECIES } from '@/wire/bank'

/** A second step at once would be taken for a double tap. */
const AFTER_STEP_MS = 150

/** The order of a service in the app is created by a request of its own. */
const ORDERS = { [SPECIES.hotel]: hotelCreateAliPayOrder, [SPECIES.idleGoods]: createAliPayOrderExternalPay }
const PROGRAMS = { [SPECIES.hotel]: MINI_PROGRAMS.hotel, [SPECIES.idleGoods]: MINI_PROGRAMS.idleGoods }

const isOfProgram = (species: number): species is keyof typeof ORDERS => species in ORDERS

/** What a service wants paid */
export const billOfProgram = (species: keyof typeof ORDERS, prepared: Record<string, unknown>): Pick<Bill, 'order'> =>
  ({ order: paymentType => ORDERS[species]({ ...prepared, paymentType }) })

/** The service goes on where it was left, whatever came of the payment. It may have been closed for it. */
export function returnToProgram(species: number): void {
  if (isOfProgram(species) && topPage()?.route.path !== 'pages/mini_program/index')
    setTimeout(get_miniProgram, AFTER_STEP_MS, PROGRAMS[species])
}
