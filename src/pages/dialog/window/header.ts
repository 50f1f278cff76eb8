import type { ConversationRow } from '@/data/types'
import { computed, shallowRef } from 'vue'
import { getGroupInfo } from '@/api/group'
import { groupStatus, userIsForbidden } from '@/api/message'
import { sameId } from '@/common/ids'
import { chatKey } from '@/data/chatKind'
import { editReply, GetCurrentReply } from '@/data/conversations'
import { findGroup, findMember, findMemberAliases, insertGroup } from '@/data/groups'
import { findOfficial } from '@/data/officials'
import { findUser } from '@/data/users'
import { usePage } from '@/frame/page'
import { useUser } from '@/store/user'

const MANAGER = 2
const ALL_MUTED = 1
const ORDINARY_USER = '3'

/** What the list and the records know of the other side; nothing of it is sure to be there. */
type Peer = Partial<Pick<ConversationRow, 'id' | 'name' | 'alias' | 'uid' | 'state' | 'remove' | 'symbols'>>

/** Whom the window talks with, and what the user may do there */
export function useHeader() {
  const { id: peer = '', action = '0', user_name = '', userType = ORDINARY_USER } = usePage().query
  const { type: kind } = chatKey(peer, action)
  const isGroup = kind === 'group'
  const user = useUser()

  /** The conversation, or the record of who isn't in the list yet */
  const reply = shallowRef<Peer>({})
  const isManager = shallowRef(false)
  const banned = shallowRef(false)

  const title = computed(() => {
    const { alias, name } = reply.value
    return isGroup ? name || user_name : alias || user_name || name || ''
  })
  /** A remark is the user's own: the other side gets the name that everybody knows. */
  const publicName = computed(() => reply.value.name || (reply.value.alias ? '' : user_name))
  const leads = computed(() => isManager.value || (isGroup && sameId(reply.value.uid, user.user?.id)))
  const muted = computed(() => isGroup && reply.value.state === ALL_MUTED && !leads.value)

  async function findPeer(): Promise<Peer | undefined> {
    if (isGroup)
      return findGroup(peer)
    return kind === 'official' ? findOfficial(peer) : kind === 'chat' ? findUser(peer) : undefined
  }

  /** A group that came by a message alone has no name yet. */
  async function fetchGroup(): Promise<Peer | undefined> {
    const { data } = await getGroupInfo(peer)
    if (!data)
      return undefined
    await insertGroup(data)
    await editReply({ type: 'group', sender: peer }, { name: data.name, uid: data.uid, state: data.state })
    return findGroup(peer)
  }

  async function read() {
    const found = await GetCurrentReply(peer, action) ?? await findPeer()
    reply.value = found ?? {}
    if (!isGroup)
      return
    const member = await findMember(user.user!.id, peer)
    isManager.value = member?.type === MANAGER
    if (!found?.name)
      reply.value = { ...await fetchGroup(), ...found }
  }

  /** Names of thousands of members: what is on the screen doesn't wait for them. */
  async function readMemberNames() {
    if (isGroup)
      user.memberAlias = await findMemberAliases(peer)
  }

  /** A banned account or group is told from the others. */
  async function readWarning() {
    if (kind === 'chat')
      banned.value = (await userIsForbidden(peer)).data === true
    else if (isGroup)
      banned.value = (await groupStatus(peer)).data?.banned === true
  }

  return { peer, action, kind, isGroup, userName: user_name, userType, reply, title, publicName, leads, muted, banned, read, readMemberNames, readWarning }
}

export type ChatHeader = ReturnType<typeof useHeader>
