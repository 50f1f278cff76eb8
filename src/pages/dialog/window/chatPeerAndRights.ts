import type { ConversationRow } from '@/data/types'
import { computed, shallowRef, watch, watchEffect } from 'vue'
import { FindUserById } from '@/api/friend'
import { groupStatus, userIsForbidden } from '@/api/message'
import { sameId } from '@/common/ids'
import { createChatReference } from '@/data/chats/chatReference'
import { GetCurrentReply, PEER_TABLES } from '@/data/chats/conversations'
import { useLiveQuery } from '@/data/liveQuery'
import { findGroup, findMember, findMemberAliases } from '@/data/people/groups'
import { findOfficial } from '@/data/people/officials'
import { findUser } from '@/data/people/users'
import { fetchAndStoreGroup } from '@/features/groups/fetchAndStoreGroup'
import { usePage } from '@/frame/page'
import { useUser } from '@/store/user'
import { ALL_MUTED, MANAGER } from '@/wire/group'
import { ACTION } from '@/wire/packets'

const ORDINARY_USER = '3'

/** What the local database holds about a chat's other person or its group. Any field may be missing. */
type Peer = Partial<Pick<ConversationRow, 'id' | 'name' | 'alias' | 'uid' | 'state' | 'remove' | 'symbols'>>

/** The other person or the group of a chat window, and what the user may do there */
export function useChatPeerAndRights() {
  const page = usePage()
  const { id: peer = '', action = ACTION.message, user_name = '', userType = ORDINARY_USER } = page.query
  const { type: kind } = createChatReference(peer, action)
  const isGroup = kind === 'group'
  const user = useUser()
  const banned = shallowRef(false)

  async function findPeer(): Promise<Peer | undefined> {
    if (isGroup)
      return findGroup(peer)
    return kind === 'official' ? findOfficial(peer) : kind === 'chat' ? findUser(peer) : undefined
  }

  /** The entry in the chat list or, if there is none yet, the stored person or group */
  const { data: chatOrPeer } = useLiveQuery(PEER_TABLES, async () => await GetCurrentReply(peer, action) ?? await findPeer() ?? {})
  const peerDetails = computed((): Peer => chatOrPeer.value ?? {})
  const { data: ownMembership } = useLiveQuery(['Members'], async () => isGroup ? findMember(user.user!.id, peer) : undefined)
  const isManager = computed(() => ownMembership.value?.type === MANAGER)

  /** The name from the server, for a person who isn't stored on this device, such as customer service */
  const strangerName = shallowRef('')
  const title = computed(() => {
    const { alias, name } = peerDetails.value
    return (!isGroup && alias) || name || user_name || strangerName.value
  })
  watch(() => kind === 'chat' && chatOrPeer.value && !title.value, async (nameless) => {
    if (nameless)
      strangerName.value = (await FindUserById(peer).catch(() => undefined))?.data?.name ?? ''
  })
  /** The name of the person or group without the user's private remark, for messages that others see */
  const publicName = computed(() => peerDetails.value.name || (peerDetails.value.alias ? '' : user_name))
  const isManaging = computed(() => isManager.value || (isGroup && sameId(peerDetails.value.uid, user.user?.id)))
  const muted = computed(() => isGroup && peerDetails.value.state === ALL_MUTED && !isManaging.value)
  /** Whether the user has left the group or was removed from it, or the group was disbanded */
  const hasLeft = computed(() => isGroup && peerDetails.value.remove === 1)
  /** Whether the chat has a text field. For muted members it is visible but disabled. */
  const canWrite = computed(() => kind === 'chat' || (isGroup && !banned.value && !hasLeft.value))

  /**
   * Fetches a group that is known only from a message, because it has no name yet. This fails if the user has left the
   * group.
   */
  watch(() => isGroup && chatOrPeer.value && !chatOrPeer.value.name, nameless => nameless && fetchAndStoreGroup(peer).catch(error => console.debug('group', error)))

  /** The members' names are loaded only after the page is displayed, because a group may have thousands of members. */
  const pageReady = new Promise<void>(resolve => page.onReady(resolve))
  const { data: memberNames } = useLiveQuery(['Members'], async (): Promise<Record<string, string>> => {
    await pageReady
    return isGroup ? findMemberAliases(peer) : {}
  })
  watchEffect(() => {
    if (page.isTop())
      user.memberAlias = memberNames.value ?? {}
  })

  /** Asks the server whether the other person's account or the group is banned, and updates `banned`. */
  async function checkBanned() {
    if (kind === 'chat')
      banned.value = (await userIsForbidden(peer)).data === true
    else if (isGroup)
      banned.value = (await groupStatus(peer)).data.banned === true
  }

  return { peer, action, kind, isGroup, userName: user_name, userType, peerDetails, title, publicName, isManaging, muted, hasLeft, canWrite, memberNames, banned, checkBanned }
}

export type ChatPeerAndRights = ReturnType<typeof useChatPeerAndRights>
