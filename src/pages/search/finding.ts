import type { ListedChat } from '@/data/chats/conversations'
import type { Person } from '@/data/people/users'
import type { ChatHits } from '@/data/search/findMessages'
import type { GroupRow } from '@/data/types'
import type { Database } from '@/db/engine'
import { findGroups } from '@/data/people/groups'
import { findFriends } from '@/data/people/users'
import { findChatsWith } from '@/data/search/findMessages'
import { useUser } from '@/store/user'

/** As the queries of the pages name them */
export const KIND = { friends: 0, groups: 1, messages: 4 } as const
export type Kind = typeof KIND[keyof typeof KIND]

export interface FoundChat {
  chat: ListedChat
  count: number
}

export interface Found {
  /** The keyword that these results belong to */
  keyword: string
  friends: Person[]
  groups: GroupRow[]
  /** In the order of the chat list */
  chats: FoundChat[]
}

function inOrder(hits: ChatHits[]): FoundChat[] {
  const counts = new Map(hits.map(({ type, id, count }) => [`${type} ${id}`, count]))
  return (useUser().replyList as ListedChat[]).flatMap((chat) => {
    const count = counts.get(`${chat.type} ${chat.sender}`)
    return count ? { chat, count } : []
  })
}

/** Looks through what this device holds; the server isn't asked. */
export async function find(keyword: string, kinds: readonly Kind[], db: Database): Promise<Found | undefined> {
  if (!keyword)
    return undefined
  const wants = (kind: Kind) => kinds.includes(kind)
  const [friends, groups, hits] = await Promise.all([
    wants(KIND.friends) ? findFriends(keyword, undefined, db) : [],
    wants(KIND.groups) ? findGroups(keyword, db) : [],
    wants(KIND.messages) ? findChatsWith(keyword, db) : [],
  ])
  return { keyword, friends, groups, chats: inOrder(hits) }
}
