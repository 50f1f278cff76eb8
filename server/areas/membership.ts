import type { Opened } from '../bank/payments'
import type { Call, Extended, Routes } from '../kernel'
import type { Stored } from '../world/collection'
import type { OrderReply, RechargedUser, VipPlan } from '@/wire/bank'
import Big from 'big.js'
import { read } from '@/common/read'
import { MONEY, ORDER_OF_MEMBERSHIPS, rechargeEntry } from '@/wire/bank'
import { addMemberDays } from '../bank/membership'
import { ownPayment, paymentsFor } from '../bank/payments'
import { accountOf } from '../bank/payPassword'
import { planBy, vipPlans } from '../bank/plans'
import { withFields } from '../kernel'
import { Refusal } from '../refusal'
import { mayLookUp } from '../signIn/lookups'
import { collection } from '../world/collection'
import { boundPartner } from '../world/partners'
import { usersByTelephone } from '../world/people'

/** Whose telephone number a payer has typed himself: he may read it again beside his order. */
interface Named extends Stored {
  payer: number
  uid: number
  telephone: string
}

const named = collection<Named>('numbersOfFriends')
const namedBy = named.index(({ payer }) => payer)

interface Given { uid: number, plan: number }

/** Who gets which plan */
const memberships = paymentsFor<Given[]>('memberships', {
  paid(entries) {
    // Nobody gets anything when one of them can't.
    entries.forEach(({ uid }) => accountOf(uid))
    entries.forEach(({ uid, plan }) => addMemberDays(uid, planBy(plan).days))
  },
})
const MOST_PEOPLE = 11

function open({ actor, fields }: Call, entries: Given[], shown?: string): Opened {
  entries.forEach(({ uid }) => accountOf(uid))
  const sum = entries.reduce((total, { plan }) => total.plus(planBy(plan).payPrice), new Big(0)).toFixed(2)
  const title = entries.length === 1 ? planBy(entries[0].plan).title : `会员充值 ${entries.length}人`
  return memberships.open({ uid: actor.id, sum, shown, title, kind: MONEY.membership, orderType: ORDER_OF_MEMBERSHIPS, about: entries, channel: fields.text('paymentType'), continues: true })
}

/** The text for the channel stands one level deeper here. */
const reply = ({ number, info }: Opened) => withFields<OrderReply<{ data: string }>>({ data: info }, { mvrxOrderNo: number })

const telephoneOf = (typed: string) => typed.startsWith('+') ? typed : `+86${typed}`
const shownTelephone = (telephone: string) => telephone.replace('+86', '')

export function membership(route: Routes) {
  route.get('/kvt/getKvtPriceList', (): { data: VipPlan[] } => ({ data: vipPlans() }))

  route.get('/kvt/rechargeUserInfo', ({ actor, fields }): RechargedUser => {
    mayLookUp(actor.id)
    const user = usersByTelephone(telephoneOf(fields.text('userPhone').trim())).at(0)
    if (!user)
      throw new Refusal('该手机号未注册Mivora')
    const account = boundPartner('kvt', user.id)
    if (!account)
      throw new Refusal('该用户未绑定Quorvel账号')
    const { id, name, telephone } = user
    const known = namedBy(actor.id).find(({ uid }) => uid === id)
    known ? named.change(known.id, { telephone }) : named.add({ payer: actor.id, uid: id, telephone })
    return { uid: id, avatar: `/file/user-icon/${id}`, username: name, telephone: shownTelephone(telephone), isUpWindow: account.telephone !== telephone }
  })

  route.post('/kvt/createOrder', (call): Extended<OrderReply<{ data: string }>> =>
    reply(open(call, [{ uid: call.actor.id, plan: call.fields.number('mealId') }], call.fields.has('payAmount') ? call.fields.text('payAmount') : undefined)))

  route.post('/kvt/batchCreateOrder', (call): Extended<OrderReply<{ data: string }>> => {
    const entries = call.fields.list('kvtOrderList').map(one => read(rechargeEntry, one)).filter(one => one !== undefined)
    if (!entries.length || entries.length > MOST_PEOPLE || new Set(entries.map(({ uid }) => uid)).size < entries.length)
      throw new Refusal('请添加需要充值的好友')
    return reply(open(call, entries.map(({ uid, mealId }) => ({ uid, plan: mealId })), call.fields.text('payAmountTotal')))
  })

  route.get('/orderAmountLog/getOrderVipPhone', ({ actor, fields }): { phoneList: string[] } => {
    const { area, about, state } = ownPayment(actor.id, fields.text('mvrxOrderNo'))
    const entries = area === 'memberships' && state === 'paid' ? about as Given[] : []
    const numberOf = (id: number) => id === actor.id ? actor.telephone : namedBy(actor.id).find(({ uid }) => uid === id)?.telephone
    return { phoneList: entries.flatMap(({ uid }) => numberOf(uid) ?? []).map(shownTelephone) }
  })
}
