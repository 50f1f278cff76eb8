import { createGroup, getOwnGroup } from '@/api/group'
import { serverNow } from '@/common/time/serverTime'
import { storeMessages } from '@/data/messages/receive'
import { insertGroup } from '@/data/people/groups'
import { database } from '@/db/session'
import { useUser } from '@/store/user'
import { ACTION } from '@/wire/packets'
import { drawGroupPicture } from './mosaic'

interface Member { id: number, name: string }

/** By their own names, for everybody reads it: a remark is the user's alone. */
function nameOfGroup(others: Member[], me: string): string {
  const named = others.slice(0, 2).map(({ name }) => name)
  return [...named, me].join('、') + (others.length > 2 ? '等' : '')
}

/** Creates a group with these friends and begins its chat. */
export async function newGroup(others: Member[]): Promise<void> {
  const db = database()
  const me = useUser().user!
  const name = nameOfGroup(others, me.name)
  const { data: id } = await createGroup(name, others.map(one => one.id))
  // It is there, even if nobody can say more of it now: a second try would make a second group.
  const { data: group = { id, uid: me.id, name, createtime: serverNow() } } = await getOwnGroup(id, true).catch(() => ({ data: undefined }))
  await insertGroup(group, db)
  // Nobody waits for it.
  drawGroupPicture(id, [me.id, ...others.map(one => one.id)]).catch(error => console.debug('group picture', error))
  await storeMessages([{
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
