import type { ConversationRow } from '@/data/types'
import { computed, shallowRef, watch, watchEffect } from 'vue'
import { FindUserById } from '@/api/friend'
import { groupStatus, userIsForbidden } from '@/api/message'
import { sameId } from '@/common/ids'
import { chatKey } from '@/data/chats/chatKind'
import { GetCurrentReply, PEER_TABLES } from '@/data/chats/conversations'
import { findGroup, findMember, findMemberAliases } from '@/data/people/groups'
import { findOfficial } from '@/data/people/officials'
import { findUser } from '@/data/people/users'
import { useStored } from '@/data/stored'
import { fetchGroup } from '@/features/groups/fetchGroup'
import { usePage } from '@/frame/page'
import { useUser } from '@/store/user'
import { ALL_MUTED, MANAGER } from '@/wire/group'
import { ACTION } from '@/wire/packets'

const ORDINARY_USER = '3'

/** What the list and the records know of the other side; nothing of it is sure to be there. */
type Peer = Partial<Pick<ConversationRow, 'id' | 'name' | 'alias' | 'uid' | 'state' | 'remove' | 'symbols'>>

/** Whom the window talks with, and what the user may do there */
export function useHeader() {
  const page = usePage()
  const { id: peer = '', action = ACTION.message, user_name = '', userType = ORDINARY_USER } = page.query
  const { type: kind } = chatKey(peer, action)
  const isGroup = kind === 'group'
  const user = useUser()
  const banned = shallowRef(false)

  async function findPeer(): Promise<Peer | undefined> {
    if (isGroup)
      return findGroup(peer)
    return kind === 'official' ? findOfficial(peer) : kind === 'chat' ? findUser(peer) : undefined
  }

  /** The conversation, or the record of who isn't in the list yet */
  const { data: found } = useStored(PEER_TABLES, async () => await GetCurrentReply(peer, action) ?? await findPeer() ?? {})
  const reply = computed((): Peer => found.value ?? {})
  const { data: ownRow } = useStored(['Members'], async () => isGroup ? findMember(user.user!.id, peer) : undefined)
  const isManager = computed(() => ownRow.value?.type === MANAGER)

  /** Customer service and others who are no friends have no record here. */
  const strangerName = shallowRef('')
  const title = computed(() => {
    const { alias, name } = reply.value
    return (!isGroup && alias) || name || user_name || strangerName.value
  })
  watch(() => kind === 'chat' && found.value && !title.value, async (nameless) => {
    if (nameless)
      strangerName.value = (await FindUserById(peer).catch(() => undefined))?.data?.name ?? ''
  })
  /** A remark is the user's own: the other side gets the name that everybody knows. */
  const publicName = computed(() => reply.value.name || (reply.value.alias ? '' : user_name))
  const leads = computed(() => isManager.value || (isGroup && sameId(reply.value.uid, user.user?.id)))
  const muted = computed(() => isGroup && reply.value.state === ALL_MUTED && !leads.value)
  /** The user was taken out of the group, or it was disbanded. */
  const left = computed(() => isGroup && reply.value.remove === 1)
  /** There is a field to write in; muted members see it closed. */
  const writes = computed(() => kind === 'chat' || (isGroup && !banned.value && !left.value))

  /** A group that came by a message alone has no name yet; one that the user isn't in any more won't get its own. */
  watch(() => isGroup && found.value && !found.value.name, nameless => nameless && fetchGroup(peer).catch(error => console.debug('group', error)))

  /** Names of thousands of members: what is on the screen doesn't wait for them. */
  const stands = new Promise<void>(resolve => page.onReady(resolve))
  const { data: memberNames } = useStored(['Members'], async (): Promise<Record<string, string>> => {
    await stands
    return isGroup ? findMemberAliases(peer) : {}
  })
  watchEffect(() => {
    if (page.isTop())
      user.memberAlias = memberNames.value ?? {}
  })

  /** A banned account or group is told from the others. */
  async function readWarning() {
    if (kind === 'chat')
      banned.value = (await userIsForbidden(peer)).data === true
    else if (isGroup)
      banned.value = (await groupStatus(peer)).data.banned === true
  }

  return { peer, action, kind, isGroup, userName: user_name, userType, reply, title, publicName, leads, muted, left, writes, memberNames, banned, readWarning }
}

export type ChatHeader = ReturnType<typeof useHeader>
