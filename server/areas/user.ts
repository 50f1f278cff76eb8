/*
 * Registers the routes for user accounts: looking up people, showing profiles, and changing one's
 * own name, motto, gender, password, theme, settings and muted chats. Routes on `route.open` work
 * without signing in; the others get the signed-in user as `actor`, and changes apply to that
 * user's id, not to one from the request. Records of other people pass through
 * `toUserRecordForViewer`, which takes the viewer's id. Changes are stored first, and friends are
 * told about a new name or motto afterwards.
 */
import type { Routes } from '../kernel'
import type { MuteType, User } from '../world/people'
import type { NewVersion, UserRecord } from '@/wire/account'
import type { AppVersion } from '@/wire/app'
import type { FoundUser } from '@/wire/friend'
import type { CustomerInfo } from '@/wire/login'
import type { CurrentUser, EasyUser, MiniProgramUser, UserProfile } from '@/wire/user'
import { removeLoneSurrogates } from '@/common/untrusted'
import { siteinfo } from '@/config/siteinfo'
import { REQUEST_PENDING } from '@/wire/friend'
import { ACTION } from '@/wire/packets'
import { FOLLOWED, MAX_MOTTO_LENGTH, MAX_NAME_LENGTH, MUTUAL, NOT_FOLLOWED } from '@/wire/user'
import { avatarUrl } from '../files/urls'
import { notifyFriendsOfProfileChange } from '../messaging/notifyFriends'
import { Refusal } from '../refusal'
import { findByTelephoneOrName } from '../signIn/accounts'
import { ensureRightAndNotLocked } from '../signIn/attempts'
import { limitAnonymousLookups, limitLookups } from '../signIn/lookupLimits'
import { createVerifierFromSentHash, derivePasswordSalt, isRightPasswordHash } from '../signIn/passwords'
import { endSessionsOf } from '../signIn/sessions'
import { maySeeAnyDynamicsOf } from '../world/dynamics'
import { linkedPartnerOf } from '../world/partners'
import { findPasswordVerifier, setPassword } from '../world/passwords'
import { customerServiceUser, findBlock, findFriend, findFriendRequestSentBy, mutes, mutesOf, toUserRecordForViewer, users, usersByTelephone } from '../world/people'
import { fansOf, findUserFollow, followingOf } from '../world/userFollows'

const THEMES = ['classics', 'vip']

/**
 * Throws unless this is the signed-in user's password. Wrong attempts are counted separately from those on the sign-in
 * page, so that strangers can't lock the user out.
 */
const checkPassword = (uid: number, password: string) => ensureRightAndNotLocked(`owner ${uid}`, isRightPasswordHash(password, findPasswordVerifier(uid)), '密码错误')

/**
 * Turns a failed lookup into a refusal that the user can read, so the callers can go on with a
 * user that surely exists.
 */
function ensureFound(user: Readonly<User> | undefined): Readonly<User> {
  if (!user)
    throw new Refusal('用户不存在')
  return user
}

export function userRoutes(route: Routes) {
  route.open.get('/app/getAppVersion', (): AppVersion => ({ versionCode: siteinfo.versionCode, versionName: siteinfo.versionName }))
  route.get('/config/map/:key', (): NewVersion => ({ versionCode: siteinfo.versionCode, url: '', force: false }))

  route.open.get('/user/id/:account', ({ fields, request }): number => {
    // The attempt is counted before the lookup, so guesses that find nobody use up the limit, too.
    limitAnonymousLookups(request.ip)
    const user = findByTelephoneOrName(fields.text('account').trim())
    // The sign-in page displays this message to the owners of hidden telephone numbers, too, so it mustn't say that there
    // is no such account.
    if (!user || user.phoneAdd)
      throw new Refusal('无法显示该账号的头像')
    return user.id
  })
  route.get('/user/getUserInfo', ({ actor }): CurrentUser => actor)
  route.get('/user/:id', ({ actor, fields }): UserRecord => toUserRecordForViewer(ensureFound(users.get(fields.number('id'))), actor.id))
  route.get('/user/newUserInfo', (request): UserProfile => {
    const { actor, fields } = request
    const user = ensureFound(users.get(fields.number('fid')))
    // The viewer's record comes first, so the fields below win over fields of the same name. The
    // order of the ids matters: `isOtherBlack` asks whether the other user blocked the viewer, not
    // the reverse. `eachOther` starts from the viewer: if they don't follow the user, it is
    // `NOT_FOLLOWED` even when the user follows them, which `friendIsFans` tells separately.
    return {
      ...toUserRecordForViewer(user, actor.id),
      avatar: avatarUrl(request, user.id),
      isFriend: !!findFriend(actor.id, user.id),
      isApply: findFriendRequestSentBy(actor.id, user.id)?.state === REQUEST_PENDING,
      isOtherBlack: !!findBlock(user.id, actor.id),
      isCustomer: !!user.isCustomer,
      isDynamic: maySeeAnyDynamicsOf(user.id, actor.id),
      eachOther: !findUserFollow(actor.id, user.id) ? NOT_FOLLOWED : findUserFollow(user.id, actor.id) ? MUTUAL : FOLLOWED,
      friendIsFans: !!findUserFollow(user.id, actor.id),
      userFollowNum: followingOf(user.id).length,
      userFansNum: fansOf(user.id).length,
    }
  })
  route.get('/user/find/:telephone', ({ actor, fields }): FoundUser => {
    limitLookups(actor.id)
    // Several accounts can match the number. The first one that isn't hidden is taken, though
    // users can find themselves even when hidden. A hidden account gets the same refusal as an
    // unknown number.
    const user = ensureFound(usersByTelephone(fields.text('telephone').trim()).find(one => !one.phoneAdd || one.id === actor.id))
    return toUserRecordForViewer(user, actor.id)
  })
  route.post('/user/getUserInfoRegister', ({ actor }): MiniProgramUser => ({
    id: actor.id,
    name: actor.name,
    telephone: actor.telephone,
    userKey: actor.userKey,
    createTime: actor.createtime,
    kvtUsername: linkedPartnerOf('kvt', actor.id)?.username ?? '',
  }))
  /** Returns whether a user belongs to customer service, and the customer service account to write to. */
  route.get('/userStranger/userCustomerInfo', ({ actor, fields }): CustomerInfo => {
    const user = users.get(fields.number('customerId', actor.id))
    // A customer service account is returned as it is; for anyone else, the account to write to is
    // the general one. The name follows another rule: users asking about themselves get the name
    // of the service account, and those asking about somebody else get that person's name, while
    // `customerId` still points to customer service.
    const service = user?.isCustomer ? user : customerServiceUser()
    return {
      isCustomer: !!user?.isCustomer,
      customerId: service?.id ?? 0,
      customerName: (user?.id === actor.id ? service : user)?.name ?? '',
    }
  })
  route.get('/user/userIsForbidden/', ({ fields }): boolean => {
    const user = users.get(fields.number('fid'))
    // Cancelled accounts are `banned`, too, but have no telephone number. They don't count as disabled.
    return !!user?.banned && !!user.telephone
  })

  route.get('/userStranger/isUserCustomer', ({ fields }): boolean => !!users.get(fields.number('uid'))?.isCustomer)
  // Unknown ids are left out, so the result can be shorter than the list of ids.
  route.get('/user/name', ({ fields }): EasyUser[] => fields.ids('ids').flatMap(id => users.get(id) ?? []).map(({ id, name }) => ({ id, name })))

  route.patch('/user/name', ({ actor, fields }) => {
    // `slice` counts UTF-16 units and can cut an emoji in half. The cleaning has to come after it,
    // to remove the half that is left at the end.
    const name = removeLoneSurrogates(fields.text('name').slice(0, MAX_NAME_LENGTH))
    // A name of nothing but spaces is refused, but spaces around other characters are kept.
    if (!name.trim())
      throw new Refusal('输入您的昵称')
    users.change(actor.id, { name })
    notifyFriendsOfProfileChange(actor.id, ACTION.nameChanged, name)
  })
  route.patch('/user/motto', ({ actor, fields }) => {
    // Cut and cleaned like the name, but an empty motto is allowed, which is how a user removes
    // theirs.
    const motto = removeLoneSurrogates(fields.text('motto').slice(0, MAX_MOTTO_LENGTH))
    users.change(actor.id, { motto })
    notifyFriendsOfProfileChange(actor.id, ACTION.mottoChanged, motto)
  })
  route.patch('/user/gender', ({ actor, fields }) => {
    // Any number other than 0 is stored as 1.
    users.change(actor.id, { gender: fields.number('gender') === 0 ? 0 : 1 })
  })

  /** Changes the password, and signs out all other devices, in case one was lost. */
  route.patch('/user/password', ({ actor, fields, session }) => {
    // This throws on a wrong password, so nothing below it runs then.
    checkPassword(actor.id, fields.text('oldPassword'))
    // The new verifier keeps the salt of the present one. If there is none, the salt is derived
    // from the telephone number.
    setPassword(actor.id, createVerifierFromSentHash(fields.text('newPassword'), findPasswordVerifier(actor.id)?.salt ?? derivePasswordSalt(actor.telephone)))
    // The session that made the request is passed along, so this device stays signed in.
    endSessionsOf(actor.id, session)
  })
  route.post('/user/pwdVerify', ({ actor, fields }): void => checkPassword(actor.id, fields.text('password')))

  route.get('/user/getUserTheme', ({ actor }): string => actor.theme)
  route.post('/user/setUserTheme', ({ actor, fields }) => {
    const theme = fields.text('theme')
    if (!THEMES.includes(theme))
      throw new Refusal('主题不存在')
    // Membership is checked when the theme is chosen; reading the theme above doesn't check it
    // again.
    if (theme === 'vip' && !actor.isVip)
      throw new Refusal('该主题为会员专享!')
    users.change(actor.id, { theme })
  })

  // Builds the handler for a switch. The request carries no value: the handler flips what is
  // stored, so sending it twice restores the old setting.
  const toggleSetting = (field: 'verify' | 'phoneAdd' | 'groupAdd') => ({ actor }: { actor: Readonly<User> }) => {
    users.change(actor.id, { [field]: actor[field] ? 0 : 1 })
  }
  route.get('/friend/setFriendVerify', toggleSetting('verify'))
  route.get('/friend/setPhoneAdd', toggleSetting('phoneAdd'))
  route.get('/friend/setGroupAdd', toggleSetting('groupAdd'))

  // A mute is identified by its target and type together, since the same number can be the id of
  // different kinds of targets.
  const muteOf = (uid: number, targetId: number, type: number) =>
    mutesOf(uid).find(mute => mute.targetId === targetId && mute.type === type)
  route.post('/notification/silent', ({ actor, fields }) => {
    const [targetId, type] = [fields.number('targetId'), fields.number('type') as MuteType]
    // Muting again adds no second entry. Otherwise, removing one entry below would leave the
    // target muted.
    if (!muteOf(actor.id, targetId, type))
      mutes.add({ uid: actor.id, targetId, type })
  })
  route.delete('/notification/silent', ({ actor, fields }) => {
    const mute = muteOf(actor.id, fields.number('targetId'), fields.number('type'))
    // Unmuting something that isn't muted succeeds and changes nothing.
    if (mute)
      mutes.remove(mute.id)
  })
}
