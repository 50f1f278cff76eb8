import type { SeatChoice } from './seats'
import type { FrequentPassenger, TrainOrderRequest } from '@/wire/trains'
import Big from 'big.js'
import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { refusedWith } from '@/api/client'
import { createTrainOrder, serviceCharge } from '@/api/trains'
import { keepTyped } from '@/frame/fields/keepTyped'
import { fromHere } from '@/frame/fromHere'
import { askPage, jump_url } from '@/frame/navigation'
import { confirm, hint_text, whileLoading } from '@/frame/overlays'
import { UNPAID_ORDER } from '@/wire/trains'

/** Who travels, and who is told about it: the same for every order. */
export function useTravellers() {
  const passengers = shallowRef<FrequentPassenger[]>([])
  const contactName = ref('')
  const contactMobile = ref('')
  keepTyped(reactive({ contactName, contactMobile }))

  return {
    passengers,
    contactName,
    contactMobile,
    /** Documents of people stand in no address: they are handed over. */
    async choose() {
      passengers.value = await askPage<FrequentPassenger[]>('/pages/ticket/users', { type: 'order' }, passengers.value) ?? passengers.value
    },
    remove(person: FrequentPassenger) {
      passengers.value = passengers.value.filter(one => one !== person)
    },
    names: () => passengers.value.map(({ name }) => name).join(),
    missingContact: () => contactName.value.trim() ? contactMobile.value.trim() ? undefined : '请填写联系电话' : '请填写联系人',
  }
}

export type Travellers = ReturnType<typeof useTravellers>

/** Taking somebody off the list keeps the others' seats; adding somebody starts the choice anew. */
export function followTravellers({ passengers }: Travellers, ...choices: SeatChoice[]): void {
  watch(passengers, (now, before) => {
    const isLess = now.length < before.length && now.every(person => before.includes(person))
    choices.forEach(choice => isLess ? choice.shrink() : choice.clear())
  })
}

/** What the service costs for so many tickets. Until that is known there is no total, and nothing is ordered. */
export function useServiceFee(tickets: () => number) {
  const fee = ref<string>()
  const load = async () => void (fee.value ??= await serviceCharge())
  watch(tickets, () => load().catch(() => {}), { immediate: true })

  return {
    fees: computed(() => fee.value === undefined && tickets() ? undefined : new Big(fee.value ?? 0).times(tickets())),
    load,
  }
}

/** Says the first thing that is missing, and answers whether there was one. */
export function sayMissing(...missing: (string | undefined)[]): boolean {
  const first = missing.find(Boolean)
  if (first)
    hint_text(first)
  return !!first
}

/** Makes an order. Whoever has an unpaid one for that train is led to it, if he wants. */
export function usePlacing(ready: () => Promise<unknown>) {
  /** Once it is made */
  const orderNo = ref('')

  async function place(request: TrainOrderRequest): Promise<boolean> {
    const isHere = fromHere()
    try {
      await whileLoading('下单中...', ready().then(async () => orderNo.value = await createTrainOrder(request)))
      return true
    }
    catch (error) {
      if (!refusedWith(error, UNPAID_ORDER))
        throw error
      if (await isHere() && await confirm('请先支付或取消这个订单，再重新预订。', { title: '有未支付的订单', confirmText: '查看订单' }))
        jump_url('/pages/ticket/detail', { orderNo: String(error.data) })
      return false
    }
  }

  return { orderNo, place }
}
