import type { Database } from '@/db/database'
import type { UserRecord } from '@/wire/account'
import { agreeFriend, FindUserById } from '@/api/friend'
import { userCustomerInfo } from '@/api/login'
import { sameId } from '@/common/ids'
import { serverNow } from '@/common/time/serverTime'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { editApply, findApply, setApplyUnread } from '@/data/people/friendRequests'
import { findUser, insertFriend, setUserAlias } from '@/data/people/users'
import { database } from '@/db/currentDatabase'
import { REQUEST_ACCEPTED } from '@/wire/friend'
import { ACTION } from '@/wire/packets'

/**
 * Loads the new friend's record. If that fails, uses what this device knows; the server's notification completes it
 * later.
 */
async function loadFriendRecord(uid: number, remark: string, db: Database): Promise<UserRecord> {
  const response = await FindUserById(uid).catch(() => undefined)
  if (response?.data)
    return response.data
  const storedRecord = await findUser(uid, db) ?? (await findApply(undefined, db)).find(({ id }) => sameId(id, uid))
  return { ...storedRecord, id: uid, name: storedRecord?.name || remark }
}

async function addFriend(uid: number, remark: string, since: number, db: Database): Promise<void> {
  const friend = await loadFriendRecord(uid, remark, db)
  const customerService = (await userCustomerInfo(uid, true).catch(() => undefined))?.data
  await insertFriend(friend, db)
  await editApply(uid, { status: REQUEST_ACCEPTED }, db)
  await storeMessagesAndUpdateChats([{
    action: ACTION.friendAccepted,
    sender: db.userId,
    receiver: uid,
    format: 0,
    content: `你已添加了${friend.name}，现在可以开始聊天了。`,
    title: JSON.stringify({ name: customerService?.customerName ?? friend.name, userType: customerService?.isCustomer ? '1' : '3' }),
    // One millisecond before the friendship began, so that this notice is displayed above the first message.
    timestamp: since - 1,
    isLocal: 1,
    unread: 0,
    loading: 0,
  }], db)
  await setApplyUnread(db)
  await setUserAlias(uid, remark, db)
}

/** Accepts a friend request, saves the user's own name for the friend (`remark`) and creates the chat. */
export async function acceptFriend(uid: number, remark: string): Promise<void> {
  const db = database()
  const { timestamp } = await agreeFriend(uid, remark)
  // The server has already accepted. If storing the friend fails here, the server's notification does it again.
  await addFriend(uid, remark, timestamp ?? serverNow(), db).catch(error => console.debug('new friend', error))
}
