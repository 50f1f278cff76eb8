import type { Routes } from '../../kernel'
import Big from 'big.js'
import { openAccount } from '../../bank/accounts'
import { bindCard } from '../../bank/cards'
import { closeChannels, closedChannels } from '../../bank/channels'
import { diamondsOf, moveDiamonds } from '../../bank/diamonds'
import { addMemberDays } from '../../bank/membership'
import { movePoints, pointsOf } from '../../bank/points'
import { Refusal } from '../../refusal'
import { boundPartner, memberDays } from '../../world/partners'
import { users } from '../../world/people'

const TITLE = '开发面板'

/** Gives anybody an account, and sets what stands on it. */
export function bank({ open }: Routes) {
  // Who has registered just now is looked for first.
  open.get('/dev/purses', () => users.all().filter(({ telephone }) => telephone).map(({ id, name, telephone }) => ({ id, name, telephone })).reverse())
  open.get('/dev/purse', ({ fields }) => {
    const uid = fields.number('userId')
    const account = boundPartner('kvt', uid)
    return { isBound: !!account, points: account ? pointsOf(uid) : '0', days: memberDays(account), diamonds: diamondsOf(uid) }
  })
  open.post('/dev/purse', ({ fields }) => {
    const user = users.get(fields.number('userId'))
    if (!user)
      throw new Refusal('no such user', 404)
    if (!boundPartner('kvt', user.id))
      openAccount(user)
    if (fields.has('points')) {
      const change = new Big(fields.text('points')).minus(pointsOf(user.id))
      if (!change.eq(0))
        movePoints(user.id, change.toString(), { kind: 0, title: TITLE })
    }
    if (fields.has('days'))
      addMemberDays(user.id, fields.number('days') - memberDays(boundPartner('kvt', user.id)))
    if (fields.has('diamonds'))
      moveDiamonds(user.id, fields.number('diamonds') - diamondsOf(user.id), TITLE)
    if (fields.has('card'))
      bindCard(user.id, fields.text('card'), user.telephone.replace('+86', ''))
  })
  open.get('/dev/payChannels', () => closedChannels())
  open.post('/dev/payChannels', ({ fields }) => closeChannels(fields.list<string>('closed')))
}
