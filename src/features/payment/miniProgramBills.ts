import type { Bill } from './openPaymentPage'
import { createAliPayOrderExternalPay, hotelCreateAliPayOrder } from '@/api/payment'
import { get_miniProgram, MINI_PROGRAMS } from '@/frame/outside/miniProgram'
import { topPage } from '@/frame/stack/stack'
import { PAYMENT_SPECIES } from '@/wire/bank'

/**
 * Delay between closing the payment page and opening the mini program: a shorter one would be ignored as a double tap.
 */
const NAVIGATION_DELAY_MS = 150

/** The request that creates the order for a purchase in a mini program, by kind of purchase */
const CREATE_ORDER = { [PAYMENT_SPECIES.hotel]: hotelCreateAliPayOrder, [PAYMENT_SPECIES.idleGoods]: createAliPayOrderExternalPay }
const PROGRAMS = { [PAYMENT_SPECIES.hotel]: MINI_PROGRAMS.hotel, [PAYMENT_SPECIES.idleGoods]: MINI_PROGRAMS.idleGoods }

const isMiniProgramPurchase = (species: number): species is keyof typeof CREATE_ORDER => species in CREATE_ORDER

/**
 * Converts the data of a purchase in a mini program to what the payment page needs. The order is created only when the
 * user has chosen a payment method there.
 */
export const createBillForMiniProgram = (species: keyof typeof CREATE_ORDER, orderData: Record<string, unknown>): Pick<Bill, 'order'> =>
  ({ order: paymentType => CREATE_ORDER[species]({ ...orderData, paymentType }) })

/**
 * Reopens the mini program in which the user was buying something, whatever the result of the payment, which isn't
 * passed to it. Does nothing if the mini program is still open, or if the purchase wasn't made in one.
 */
export function reopenMiniProgramAfterPayment(species: number): void {
  if (isMiniProgramPurchase(species) && topPage()?.route.path !== 'pages/mini_program/index')
    setTimeout(get_miniProgram, NAVIGATION_DELAY_MS, PROGRAMS[species])
}
