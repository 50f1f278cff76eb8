import type { Database } from '@/db/engine'
import type { UserRecord } from '@/wire/account'
import { agreeFriend, FindUserById } from '@/api/friend'
import { userCustomerInfo } from '@/api/login'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { editApply, findApply, setApplyUnread } from '@/data/people/friendRequests'
import { findUser, insertFriend, setUserAlias } from '@/data/people/users'
import { database } from '@/db/session'
import { ACCEPTED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'

/** Their whole record, or what is known of them here: the server's news of the friendship brings the rest. */
async function recordOf(uid: number, remark: string, db: Database): Promise<UserRecord> {
  const whole = await FindUserById(uid).catch(() => undefined)
  if (whole?.data)
    return whole.data
  const known = await findUser(uid, db) ?? (await findApply(undefined, db)).find(({ id }) => sameId(id, uid))
  return { ...known, id: uid, name: known?.name || remark }
}

async function welcome(uid: number, remark: string, since: number, db: Database): Promise<void> {
  const friend = await recordOf(uid, remark, db)
  const service = (await userCustomerInfo(uid, true).catch(() => undefined))?.data
  await insertFriend(friend, db)
  await editApply(uid, { status: ACCEPTED }, db)
  await storeMessages([{
    action: ACTION.friendAccepted,
    sender: db.userId,
    receiver: uid,
    format: 0,
    content: `你已添加了${friend.name}，现在可以开始聊天了。`,
    title: JSON.stringify({ name: service?.customerName ?? friend.name, userType: service?.isCustomer ? '1' : '3' }),
    // Stands above the first word, which both sides get.
    timestamp: since - 1,
    isLocal: 1,
    unread: 0,
    loading: 0,
  }], db)
  await setApplyUnread(db)
  await setUserAlias(uid, remark, db)
}

/** Accepts a friend request and gives the new friend a name and a chat. */
export async function acceptFriend(uid: number, remark: string): Promise<void> {
  const db = database()
  const { timestamp } = await agreeFriend(uid, remark)
  // They are friends now. What fails from here on comes with the server's news of it.
  await welcome(uid, remark, timestamp ?? serverNow(), db).catch(error => console.debug('new friend', error))
}
