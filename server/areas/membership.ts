/*
 * Sells memberships that users buy for themselves or for others. A buyer first looks a person up
 * by telephone number, which is remembered in `enteredNumbers`. Both order routes then turn their
 * input into a list of gifts, and `openPayment` opens one payment with that list attached as
 * `about`. Once it is paid, the `paid` handler adds the days to each recipient. The last route
 * reads the list back from the payment to show the telephone numbers.
 */
import type { OpenedPayment } from '../bank/payments'
import type { ExtendedReply, Routes, SignedInRequest } from '../kernel'
import type { Stored } from '../world/collection'
import type { OrderReply, RechargedUser, VipPlan } from '@/wire/bank'
import Big from 'big.js'
import { tryParseWithSchema } from '@/common/schema'
import { MEMBERSHIP_ORDER, MONEY_CATEGORIES, rechargeEntry } from '@/wire/bank'
import { addMembershipDays } from '../bank/membership'
import { getOwnPayment, registerPaymentHandlers } from '../bank/payments'
import { getPointsAccountOrThrow } from '../bank/payPassword'
import { getVipPlan, vipPlans } from '../bank/plans'
import { createReplyWithExtraFields } from '../kernel'
import { Refusal } from '../refusal'
import { limitLookups } from '../signIn/lookupLimits'
import { defineCollection } from '../world/collection'
import { linkedPartnerOf } from '../world/partners'
import { findFriend, usersByTelephone } from '../world/people'

/**
 * A telephone number that a user has entered to pay for somebody else's membership. The order later displays only such
 * numbers, and no other number of that person.
 */
interface EnteredNumber extends Stored {
  /**
   * `payer` is the user who typed the number, `uid` the person it belongs to. There is at most one
   * record for each such pair, because a repeated lookup changes the existing one.
   */
  payer: number
  uid: number
  telephone: string
}

const enteredNumbers = defineCollection<EnteredNumber>('numbersOfFriends')
const numbersEnteredBy = enteredNumbers.index(({ payer }) => payer)

interface MembershipGift { uid: number, plan: number }

/** Takes payments for memberships, which users buy for themselves or others. */
const memberships = registerPaymentHandlers<MembershipGift[]>('memberships', {
  paid(entries) {
    // Throws if somebody has no points account, before anything is changed: either all get their membership or nobody
    // does.
    entries.forEach(({ uid }) => getPointsAccountOrThrow(uid))
    entries.forEach(({ uid, plan }) => addMembershipDays(uid, getVipPlan(plan).days))
  },
})
/**
 * Greatest number of recipients in one batch order: 11 are accepted, 12 are refused.
 */
const MAX_PEOPLE = 11

function openPayment({ actor, fields }: SignedInRequest, entries: MembershipGift[], shown?: string): OpenedPayment {
  // `paid` makes the same check, but by then the money has been taken. Checking here as well stops
  // an order for somebody without a points account before it is opened.
  entries.forEach(({ uid }) => getPointsAccountOrThrow(uid))
  // The price is worked out from the plans; the amount that the app sends is passed on only as
  // `shown`. `Big` adds decimal prices exactly, where ordinary numbers would make 0.1 + 0.2
  // slightly more than 0.3.
  const sum = entries.reduce((total, { plan }) => total.plus(getVipPlan(plan).payPrice), new Big(0)).toFixed(2)
  const title = entries.length === 1 ? getVipPlan(entries[0].plan).title : `会员充值 ${entries.length}人`
  return memberships.open({ uid: actor.id, sum, shown, title, kind: MONEY_CATEGORIES.membership, orderType: MEMBERSHIP_ORDER, about: entries, channel: fields.text('paymentType'), continues: true })
}

/** For memberships, the app expects the payment data in a second `data` inside the first. */
const toMembershipOrderReply = ({ number, info }: OpenedPayment) => createReplyWithExtraFields<OrderReply<{ data: string }>>({ data: info }, { mvrxOrderNo: number })

/**
 * Numbers typed without a country code are taken as Chinese: "138" becomes "+86138".
 * `formatTelephone` undoes this for display and leaves the codes of other countries in place.
 */
const addAreaCode = (typed: string) => typed.startsWith('+') ? typed : `+86${typed}`
const formatTelephone = (telephone: string) => telephone.replace('+86', '')

export function membershipPurchaseRoutes(route: Routes) {
  route.get('/kvt/getKvtPriceList', (): { data: VipPlan[] } => ({ data: vipPlans() }))

  route.get('/kvt/rechargeUserInfo', ({ actor, fields }): RechargedUser => {
    // Counted before the search, so lookups that find nobody use up the limit too.
    limitLookups(actor.id)
    // Users with `phoneAdd` set are found only by themselves and their friends. Anybody else gets
    // the same refusal as for an unregistered number, and so doesn't learn that the account
    // exists.
    const user = usersByTelephone(addAreaCode(fields.text('userPhone').trim())).find(({ id, phoneAdd }) => !phoneAdd || id === actor.id || findFriend(actor.id, id))
    if (!user)
      throw new Refusal('该手机号未注册Mivora')
    const account = linkedPartnerOf('kvt', user.id)
    if (!account)
      throw new Refusal('该用户未绑定Quorvel账号')
    const { id, name, telephone } = user
    const existing = numbersEnteredBy(actor.id).find(({ uid }) => uid === id)
    existing ? enteredNumbers.change(existing.id, { telephone }) : enteredNumbers.add({ payer: actor.id, uid: id, telephone })
    // `isUpWindow` is true if the linked account has a different telephone number from the user's
    // account here.
    return { uid: id, avatar: `/file/user-icon/${id}`, username: name, telephone: formatTelephone(telephone), isUpWindow: account.telephone !== telephone }
  })

  route.post('/kvt/createOrder', (request): ExtendedReply<OrderReply<{ data: string }>> =>
    toMembershipOrderReply(openPayment(request, [{ uid: request.actor.id, plan: request.fields.number('mealId') }], request.fields.has('payAmount') ? request.fields.text('payAmount') : undefined)))

  route.post('/kvt/batchCreateOrder', (request): ExtendedReply<OrderReply<{ data: string }>> => {
    // Entries that don't fit the schema are left out, and the checks below count only the
    // remaining ones.
    const entries = request.fields.list('kvtOrderList').map(one => tryParseWithSchema(rechargeEntry, one)).filter(one => one !== undefined)
    // A set keeps each id once, so the recipients 5, 5 and 7 give a size of 2 for 3 entries and
    // are refused as a repetition.
    if (!entries.length || entries.length > MAX_PEOPLE || new Set(entries.map(({ uid }) => uid)).size < entries.length)
      throw new Refusal('请添加需要充值的好友')
    return toMembershipOrderReply(openPayment(request, entries.map(({ uid, mealId }) => ({ uid, plan: mealId })), request.fields.text('payAmountTotal')))
  })

  route.get('/orderAmountLog/getOrderVipPhone', ({ actor, fields }): { phoneList: string[] } => {
    const { area, about, state } = getOwnPayment(actor.id, fields.text('mvrxOrderNo'))
    // `about` holds a list of gifts only for payments of this area, so the area must be checked
    // before the cast. Other payments, and unpaid ones, give an empty list.
    const entries = area === 'memberships' && state === 'paid' ? about as MembershipGift[] : []
    // Uses the buyer's own number or one that the buyer has entered. A recipient without such a
    // number is left out of the list.
    const numberOf = (id: number) => id === actor.id ? actor.telephone : numbersEnteredBy(actor.id).find(({ uid }) => uid === id)?.telephone
    return { phoneList: entries.flatMap(({ uid }) => numberOf(uid) ?? []).map(formatTelephone) }
  })
}
