import type { SeatChoice } from './useSeatChoice'
import type { FrequentPassenger, TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { isRefusedWith } from '@/api/client'
import { createTrainOrder, serviceCharge } from '@/api/trains'
import { persistFormUntilClosed } from '@/frame/fields/persistFormUntilClosed'
import { jump_url, openPageForResult } from '@/frame/navigation'
import { confirm, hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { UNPAID_ORDER_EXISTS } from '@/wire/trains'

/** The passengers and the contact person that the user enters for a booking */
export function usePassengersAndContact() {
  const passengers = shallowRef<FrequentPassenger[]>([])
  const contactName = ref('')
  const contactMobile = ref('')
  persistFormUntilClosed(reactive({ contactName, contactMobile }))

  return {
    passengers,
    contactName,
    contactMobile,
    /**
     * Opens the page on which the user picks the passengers. The selected ones are passed to it directly, so that
     * personal data doesn't appear in URLs.
     */
    async choose() {
      passengers.value = await openPageForResult<FrequentPassenger[]>('/pages/ticket/users', { type: 'order' }, passengers.value) ?? passengers.value
    },
    remove(person: FrequentPassenger) {
      passengers.value = passengers.value.filter(one => one !== person)
    },
    names: () => passengers.value.map(({ name }) => name).join(),
    missingContact: () => contactName.value.trim() ? contactMobile.value.trim() ? undefined : '请填写联系电话' : '请填写联系人',
  }
}

export type PassengersAndContact = ReturnType<typeof usePassengersAndContact>

/**
 * Adapts the selected seats when the passengers change: removing a passenger keeps the others' seats, adding one clears
 * the selection.
 */
export function syncSeatsWithPassengers({ passengers }: PassengersAndContact, ...choices: SeatChoice[]): void {
  watch(passengers, (now, before) => {
    const hasOnlyRemovals = now.length < before.length && now.every(person => before.includes(person))
    choices.forEach(choice => hasOnlyRemovals ? choice.shrink() : choice.clear())
  })
}

/**
 * The service fee for a number of train tickets. `fees` is undefined until it's loaded: there is no total then, and
 * nothing can be ordered.
 */
export function useServiceFee(tickets: () => number) {
  const fee = ref<string>()
  const load = async () => void (fee.value ??= await serviceCharge())
  watch(tickets, () => load().catch(() => {}), { immediate: true })

  return {
    fees: computed(() => fee.value === undefined && tickets() ? undefined : new Big(fee.value ?? 0).times(tickets())),
    load,
  }
}

/**
 * Shows the first message in a list of messages about missing fields; complete fields are undefined in it. Returns
 * whether there was one.
 */
export function showFirstMissingField(...missing: (string | undefined)[]): boolean {
  const first = missing.find(Boolean)
  if (first)
    hint_text(first)
  return !!first
}

/**
 * Creates a train ticket order once `ready` has resolved, and returns its number. The user pays it later, on the
 * order's page. If there's still an unpaid order, offers to open that one instead and returns undefined.
 */
export async function placeTrainOrder(request: TrainOrderRequest, ready: () => Promise<unknown>): Promise<string | undefined> {
  const canContinue = createStillOnPageCheck()
  try {
    return await withLoadingMask('下单中...', ready().then(() => createTrainOrder(request)))
  }
  catch (error) {
    if (!isRefusedWith(error, UNPAID_ORDER_EXISTS))
      throw error
    if (await canContinue() && await confirm('请先支付或取消这个订单，再重新预订。', { title: '有未支付的订单', confirmText: '查看订单' }))
      jump_url('/pages/ticket/detail', { orderNo: String(error.data) })
    return undefined
  }
}
