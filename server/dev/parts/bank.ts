/*
 * Reads a user's balances and moves them to the values a developer enters. The form posts target
 * totals, while the bank functions take changes, so the POST handler subtracts the present balance
 * from each target first. Fields are handled independently, and one that is absent from the
 * request leaves its balance alone.
 */
import type { Routes } from '../../kernel'
import Big from 'big.js'
import { addBankCard } from '../../bank/cards'
import { changeDiamonds, diamondBalanceOf } from '../../bank/diamonds'
import { addMembershipDays } from '../../bank/membership'
import { createLinkedPlatformAccount } from '../../bank/partnerAccounts'
import { globallyDisabledPaymentMethods, setDisabledPaymentMethods } from '../../bank/paymentMethods'
import { changePoints, getPointsBalance } from '../../bank/points'
import { Refusal } from '../../refusal'
import { linkedPartnerOf, membershipDaysLeft } from '../../world/partners'
import { users } from '../../world/people'

const TITLE = '开发面板'

/** Displays and sets users' points, diamonds and membership days, adds bank cards, and switches payment methods off. */
export function walletPanelRoutes({ open }: Routes) {
  open.get('/dev/purses', () => users.all().filter(({ telephone }) => telephone).map(({ id, name, telephone }) => ({ id, name, telephone })).reverse())
  open.get('/dev/purse', ({ fields }) => {
    const uid = fields.number('userId')
    const account = linkedPartnerOf('kvt', uid)
    // Reading opens no account: a user without one gets '0' points and `isBound: false`, which the
    // panel uses to explain that saving will create it.
    return { isBound: !!account, points: account ? getPointsBalance(uid) : '0', days: membershipDaysLeft(account), diamonds: diamondBalanceOf(uid) }
  })
  open.post('/dev/purse', ({ fields }) => {
    const user = users.get(fields.number('userId'))
    if (!user)
      throw new Refusal('no such user', 404)
    // The account has to exist before the steps below, which read its points balance and look it
    // up again for the membership days.
    if (!linkedPartnerOf('kvt', user.id))
      createLinkedPlatformAccount(user)
    if (fields.has('points')) {
      // A target of 12.5 with a balance of 10 gives a change of 2.5, and a target of 0 gives -10.
      // Big keeps decimal fractions exact, and an unchanged balance books nothing.
      const change = new Big(fields.text('points')).minus(getPointsBalance(user.id))
      if (!change.eq(0))
        changePoints(user.id, change.toString(), { kind: 0, title: TITLE })
    }
    // Converts the wanted total into a difference too: 30 wanted with 12 left adds 18, and 5
    // wanted adds -7.
    if (fields.has('days'))
      addMembershipDays(user.id, fields.number('days') - membershipDaysLeft(linkedPartnerOf('kvt', user.id)))
    if (fields.has('diamonds'))
      changeDiamonds(user.id, fields.number('diamonds') - diamondBalanceOf(user.id), TITLE)
    if (fields.has('card'))
      addBankCard(user.id, fields.text('card'), user.telephone.replace('+86', ''))
  })
  open.get('/dev/payChannels', () => globallyDisabledPaymentMethods())
  open.post('/dev/payChannels', ({ fields }) => setDisabledPaymentMethods(fields.list<string>('closed')))
}
