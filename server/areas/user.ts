import type { Routes } from '../kernel'
import type { MuteType, User } from '../world/people'
import type { NewVersion, UserRecord } from '@/wire/account'
import type { AppVersion } from '@/wire/app'
import type { FoundUser } from '@/wire/friend'
import type { CustomerInfo } from '@/wire/login'
import type { CurrentUser, EasyUser, RegisteredUser, UserProfile } from '@/wire/user'
import { wholeText } from '@/common/foreign'
import { siteinfo } from '@/config/siteinfo'
import { WAITING } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { FOLLOWED, MUTUAL, NOT_FOLLOWED } from '@/wire/user'
import { avatarOf } from '../files/addresses'
import { tellFriends } from '../messaging/friendNews'
import { Refusal } from '../refusal'
import { findAccount } from '../signIn/accounts'
import { judge } from '../signIn/attempts'
import { mayLookUp, strangerMayLookUp } from '../signIn/lookups'
import { makeVerifier, matches, saltOf } from '../signIn/passwords'
import { endSessionsOf } from '../signIn/sessions'
import { showsDynamics } from '../world/dynamics'
import { loginOf, setPassword } from '../world/logins'
import { boundPartner } from '../world/partners'
import { customerService, findBlock, findFriend, findRequest, friendsOf, mutes, mutesOf, publicRecord, users, usersByTelephone } from '../world/people'
import { fansOf, findRelation, followedBy } from '../world/relations'
import { chargeReceivers } from '../writing'

const LONGEST_NAME = 16
const LONGEST_MOTTO = 50
const THEMES = ['classics', 'vip']

/** Strangers' guesses at the sign-in don't lock out who is in already. */
const mustKnowPassword = (uid: number, password: string) => judge(`owner ${uid}`, matches(password, loginOf(uid)), '密码错误')

function found(user: Readonly<User> | undefined): Readonly<User> {
  if (!user)
    throw new Refusal('用户不存在')
  return user
}

export function user(route: Routes) {
  route.open.get('/app/getAppVersion', (): AppVersion => ({ versionCode: siteinfo.versionCode, versionName: siteinfo.versionName }))
  route.get('/config/map/:key', (): NewVersion => ({ versionCode: siteinfo.versionCode, url: '', force: false }))

  route.open.get('/user/id/:account', ({ fields, request }): number => {
    strangerMayLookUp(request.ip)
    const user = findAccount(fields.text('account').trim())
    // Anybody may ask: who doesn't want to be found by his number isn't.
    return found(user?.phoneAdd ? undefined : user).id
  })
  route.get('/user/getUserInfo', ({ actor }): CurrentUser => actor)
  route.get('/user/:id', ({ actor, fields }): UserRecord => publicRecord(found(users.get(fields.number('id'))), actor.id))
  /** Another user's profile, as the actor sees it */
  route.get('/user/newUserInfo', (call): UserProfile => {
    const { actor, fields } = call
    const user = found(users.get(fields.number('fid')))
    return {
      ...publicRecord(user, actor.id),
      avatar: avatarOf(call, user.id),
      isFriend: !!findFriend(actor.id, user.id),
      isApply: findRequest(actor.id, user.id)?.state === WAITING,
      isOtherBlack: !!findBlock(user.id, actor.id),
      isCustomer: !!user.isCustomer,
      isDynamic: showsDynamics(user.id, actor.id),
      eachOther: !findRelation(actor.id, user.id) ? NOT_FOLLOWED : findRelation(user.id, actor.id) ? MUTUAL : FOLLOWED,
      friendIsFans: !!findRelation(user.id, actor.id),
      userFollowNum: followedBy(user.id).length,
      userFansNum: fansOf(user.id).length,
    }
  })
  route.get('/user/find/:telephone', ({ actor, fields }): FoundUser => {
    mayLookUp(actor.id)
    const user = found(usersByTelephone(fields.text('telephone').trim()).find(one => !one.phoneAdd || one.id === actor.id))
    return publicRecord(user, actor.id)
  })
  route.post('/user/getUserInfoRegister', ({ actor }): RegisteredUser => ({
    id: actor.id,
    name: actor.name,
    telephone: actor.telephone,
    userKey: actor.userKey,
    createTime: actor.createtime,
    kvtUsername: boundPartner('kvt', actor.id)?.username ?? '',
  }))
  /** Whether somebody works for the customer service, or else who does */
  route.get('/userStranger/userCustomerInfo', ({ actor, fields }): CustomerInfo => {
    const asked = users.get(fields.number('customerId', actor.id))
    const service = asked?.isCustomer ? asked : customerService()
    return {
      isCustomer: !!asked?.isCustomer,
      customerId: service?.id ?? 0,
      customerName: (asked?.id === actor.id ? service : asked)?.name ?? '',
    }
  })
  route.get('/user/userIsForbidden/', ({ fields }): boolean => {
    const user = users.get(fields.number('fid'))
    // Who has ended the account himself has done nothing wrong.
    return !!user?.banned && !!user.telephone
  })

  route.get('/userStranger/isUserCustomer', ({ fields }): boolean => !!users.get(fields.number('uid'))?.isCustomer)
  route.get('/user/name', ({ fields }): EasyUser[] => fields.ids('ids').flatMap(id => users.get(id) ?? []).map(({ id, name }) => ({ id, name })))

  route.patch('/user/name', ({ actor, fields }) => {
    const name = wholeText(fields.text('name').slice(0, LONGEST_NAME))
    if (!name.trim())
      throw new Refusal('输入您的昵称')
    chargeReceivers(actor.id, friendsOf(actor.id).length)
    users.change(actor.id, { name })
    tellFriends(actor.id, ACTION.nameChanged, name)
  })
  route.patch('/user/motto', ({ actor, fields }) => {
    const motto = wholeText(fields.text('motto').slice(0, LONGEST_MOTTO))
    chargeReceivers(actor.id, friendsOf(actor.id).length)
    users.change(actor.id, { motto })
    tellFriends(actor.id, ACTION.mottoChanged, motto)
  })
  route.patch('/user/gender', ({ actor, fields }) => {
    users.change(actor.id, { gender: fields.number('gender') === 0 ? 0 : 1 })
  })

  /** Whoever changes it may have lost a phone: only this one stays signed in. */
  route.patch('/user/password', ({ actor, fields, session }) => {
    mustKnowPassword(actor.id, fields.text('oldPassword'))
    setPassword(actor.id, makeVerifier(fields.text('newPassword'), loginOf(actor.id)?.salt ?? saltOf(actor.telephone)))
    endSessionsOf(actor.id, session)
  })
  route.post('/user/pwdVerify', ({ actor, fields }): void => mustKnowPassword(actor.id, fields.text('password')))

  route.get('/user/getUserTheme', ({ actor }): string => actor.theme)
  route.post('/user/setUserTheme', ({ actor, fields }) => {
    const theme = fields.text('theme')
    if (!THEMES.includes(theme))
      throw new Refusal('主题不存在')
    if (theme === 'vip' && !actor.isVip)
      throw new Refusal('该主题为会员专享!')
    users.change(actor.id, { theme })
  })

  const flip = (field: 'verify' | 'phoneAdd' | 'groupAdd') => ({ actor }: { actor: Readonly<User> }) => {
    users.change(actor.id, { [field]: actor[field] ? 0 : 1 })
  }
  route.get('/friend/setFriendVerify', flip('verify'))
  route.get('/friend/setPhoneAdd', flip('phoneAdd'))
  route.get('/friend/setGroupAdd', flip('groupAdd'))

  const muteOf = (uid: number, targetId: number, type: number) =>
    mutesOf(uid).find(mute => mute.targetId === targetId && mute.type === type)
  route.post('/notification/silent', ({ actor, fields }) => {
    const [targetId, type] = [fields.number('targetId'), fields.number('type') as MuteType]
    if (!muteOf(actor.id, targetId, type))
      mutes.add({ uid: actor.id, targetId, type })
  })
  route.delete('/notification/silent', ({ actor, fields }) => {
    const mute = muteOf(actor.id, fields.number('targetId'), fields.number('type'))
    if (mute)
      mutes.remove(mute.id)
  })
}
