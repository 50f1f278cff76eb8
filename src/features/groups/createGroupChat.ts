import { createGroup, getGroupWithOwnMembership } from '@/api/group'
import { serverNow } from '@/common/time/serverTime'
import { storeMessagesAndUpdateChats } from '@/data/messages/receive'
import { insertGroup } from '@/data/people/groups'
import { database } from '@/db/currentDatabase'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { drawAndSetGroupPicture } from './groupPicture'

interface Member { id: number, name: string }

/**
 * Names the group after its members. Uses their own names, because the names that the user has given them are private.
 */
function createGroupName(others: Member[], me: string): string {
  const named = others.slice(0, 2).map(({ name }) => name)
  return [...named, me].join('、') + (others.length > 2 ? '等' : '')
}

/** Creates a group of the user and these people, and its chat. */
export async function createGroupChat(others: Member[]): Promise<void> {
  const db = database()
  const me = useUser().user!
  const name = createGroupName(others, me.name)
  const { data: id } = await createGroup(name, others.map(one => one.id))
  // The group exists on the server now. If loading it fails, continues with what is known: a retry would create a
  // second group.
  const { data: group = { id, uid: me.id, name, createtime: serverNow() } } = await getGroupWithOwnMembership(id, true).catch(() => ({ data: undefined }))
  await insertGroup(group, db)
  // Not awaited: the group can be used before its picture is uploaded.
  drawAndSetGroupPicture(id, [me.id, ...others.map(one => one.id)]).catch(error => console.debug('group picture', error))
  await storeMessagesAndUpdateChats([{
    action: ACTION.groupEntered,
    sender: id,
    receiver: me.id,
    extra: me.id,
    format: 0,
    content: '新群组已经创建，开始聊天吧！',
    title: JSON.stringify({ name: me.name }),
    timestamp: group.createtime,
    isLocal: 1,
    unread: 0,
    loading: 0,
  }], db)
}
