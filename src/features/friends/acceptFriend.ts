import type { UserRecord } from '@/wire/account'
import { agreeFriend, FindUserById } from '@/api/friend'
import { userCustomerInfo } from '@/api/login'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { editApply, findApply, setApplyUnread } from '@/data/people/friendRequests'
import { findUser, insertFriend, setUserAlias } from '@/data/people/users'
import { useUser } from '@/store/user'
import { ACCEPTED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'

/** Their whole record, or what is known of them here: the server's news of the friendship brings the rest. */
async function recordOf(uid: number, remark: string): Promise<UserRecord> {
  const whole = await FindUserById(uid).catch(() => undefined)
  if (whole?.data)
    return whole.data
  const known = await findUser(uid) ?? (await findApply()).find(({ id }) => sameId(id, uid))
  return { ...known, id: uid, name: known?.name || remark }
}

async function welcome(uid: number, remark: string, since: number): Promise<void> {
  const friend = await recordOf(uid, remark)
  const service = (await userCustomerInfo(uid, true).catch(() => undefined))?.data
  await insertFriend(friend)
  await editApply(uid, { status: ACCEPTED })
  await storeMessages([{
    action: ACTION.friendAccepted,
    sender: useUser().user!.id,
    receiver: uid,
    format: 0,
    content: `你已添加了${friend.name}，现在可以开始聊天了。`,
    title: JSON.stringify({ name: service?.customerName ?? friend.name, userType: service?.isCustomer ? '1' : '3' }),
    // Stands above the first word, which both sides get.
    timestamp: since - 1,
    isLocal: 1,
    unread: 0,
    loading: 0,
  }])
  await setApplyUnread()
  await setUserAlias(uid, remark)
}

/** Accepts a friend request and gives the new friend a name and a chat. */
export async function acceptFriend(uid: number, remark: string): Promise<void> {
  const { timestamp } = await agreeFriend(uid, remark)
  // They are friends now. What fails from here on comes with the server's news of it.
  await welcome(uid, remark, timestamp ?? serverNow()).catch(error => console.debug('new friend', error))
}
