import type { ConversationRow } from '@/data/types'
import { computed, shallowRef, watch, watchEffect } from 'vue'
import { FindUserById } from '@/api/friend'
import { groupStatus, userIsForbidden } from '@/api/message'
import { sameId } from '@/common/ids'
import { createChatKey } from '@/data/chats/chatKind'
import { GetCurrentReply, PEER_TABLES } from '@/data/chats/conversations'
import { useLiveQuery } from '@/data/liveQuery'
import { findGroup, findMember, findMemberAliases } from '@/data/people/groups'
import { findOfficial } from '@/data/people/officials'
import { findUser } from '@/data/people/users'
import { fetchGroup } from '@/features/groups/fetchGroup'
import { usePage } from '@/frame/page'
import { useUser } from '@/store/user'
import { ALL_MUTED, MANAGER } from '@/wire/group'
import { ACTION } from '@/wire/packets'

const ORDINARY_USER = '3'

/** What is stored about the other person or group. Any field may be missing. */
type Peer = Partial<Pick<ConversationRow, 'id' | 'name' | 'alias' | 'uid' | 'state' | 'remove' | 'symbols'>>

/** The person or group of a chat window, and the user's rights there */
export function useChatHeader() {
  const page = usePage()
  const { id: peer = '', action = ACTION.message, user_name = '', userType = ORDINARY_USER } = page.query
  const { type: kind } = createChatKey(peer, action)
  const isGroup = kind === 'group'
  const user = useUser()
  const banned = shallowRef(false)

  async function findPeer(): Promise<Peer | undefined> {
    if (isGroup)
      return findGroup(peer)
    return kind === 'official' ? findOfficial(peer) : kind === 'chat' ? findUser(peer) : undefined
  }

  /** The chat; if it isn't in the chat list yet, the stored person or group */
  const { data: found } = useLiveQuery(PEER_TABLES, async () => await GetCurrentReply(peer, action) ?? await findPeer() ?? {})
  const reply = computed((): Peer => found.value ?? {})
  const { data: ownRow } = useLiveQuery(['Members'], async () => isGroup ? findMember(user.user!.id, peer) : undefined)
  const isManager = computed(() => ownRow.value?.type === MANAGER)

  /** The name of a person who isn't stored on this device, such as customer service */
  const strangerName = shallowRef('')
  const title = computed(() => {
    const { alias, name } = reply.value
    return (!isGroup && alias) || name || user_name || strangerName.value
  })
  watch(() => kind === 'chat' && found.value && !title.value, async (nameless) => {
    if (nameless)
      strangerName.value = (await FindUserById(peer).catch(() => undefined))?.data?.name ?? ''
  })
  /** The name without the user's private remark, because the other side sees it */
  const publicName = computed(() => reply.value.name || (reply.value.alias ? '' : user_name))
  const isManaging = computed(() => isManager.value || (isGroup && sameId(reply.value.uid, user.user?.id)))
  const muted = computed(() => isGroup && reply.value.state === ALL_MUTED && !isManaging.value)
  /** Whether the user was removed from the group, or the group was disbanded */
  const hasLeft = computed(() => isGroup && reply.value.remove === 1)
  /** Whether the chat has a text field. Muted members see it disabled. */
  const canWrite = computed(() => kind === 'chat' || (isGroup && !banned.value && !hasLeft.value))

  /** A group known only from a message has no name yet. Groups that the user has left can't be requested. */
  watch(() => isGroup && found.value && !found.value.name, nameless => nameless && fetchGroup(peer).catch(error => console.debug('group', error)))

  /** Names of up to thousands of members are loaded after the page is ready. */
  const pageReady = new Promise<void>(resolve => page.onReady(resolve))
  const { data: memberNames } = useLiveQuery(['Members'], async (): Promise<Record<string, string>> => {
    await pageReady
    return isGroup ? findMemberAliases(peer) : {}
  })
  watchEffect(() => {
    if (page.isTop())
      user.memberAlias = memberNames.value ?? {}
  })

  /** Checks whether the other account or the group is banned. */
  async function checkBanned() {
    if (kind === 'chat')
      banned.value = (await userIsForbidden(peer)).data === true
    else if (isGroup)
      banned.value = (await groupStatus(peer)).data.banned === true
  }

  return { peer, action, kind, isGroup, userName: user_name, userType, reply, title, publicName, isManaging, muted, hasLeft, canWrite, memberNames, banned, checkBanned }
}

export type ChatHeader = ReturnType<typeof useChatHeader>
