import type { VipPlan } from '@/wire/bank'
import { Refusal } from '../refusal'

const plans: (VipPlan & { days: number })[] = [
  { id: 1, title: '年度会员', price: '199', payPrice: '99', days: 365 },
  { id: 2, title: '季度会员', price: '45', payPrice: '36', days: 90 },
  { id: 3, title: '月度会员', price: '15', payPrice: '15', days: 30 },
]

export const vipPlans = (): VipPlan[] => plans.map(({ days: _, ...plan }) => plan)

export function getVipPlan(id: number) {
  const plan = plans.find(one => one.id === id)
  if (!plan)
    throw new Refusal('该套餐已下架')
  return plan
}
