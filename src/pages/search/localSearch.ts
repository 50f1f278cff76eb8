import type { ChatListRow } from '@/data/chats/conversations'
import type { Contact } from '@/data/people/users'
import type { ChatResults } from '@/data/search/findMessages'
import type { GroupRow } from '@/data/types'
import type { Database } from '@/db/database'
import { findGroups } from '@/data/people/groups'
import { findFriends } from '@/data/people/users'
import { searchChats } from '@/data/search/findMessages'
import { useUser } from '@/store/user'

/** The kinds of results. The values are used in the pages' queries. */
export const RESULT_KIND = { friends: 0, groups: 1, messages: 4 } as const
export type ResultKind = typeof RESULT_KIND[keyof typeof RESULT_KIND]

export interface ChatWithMatches {
  chat: ChatListRow
  count: number
}

export interface SearchResults {
  /** The keyword of these results */
  keyword: string
  friends: Contact[]
  groups: GroupRow[]
  /** Sorted like the chat list */
  chats: ChatWithMatches[]
}

function sortLikeChatList(hits: ChatResults[]): ChatWithMatches[] {
  const counts = new Map(hits.map(({ type, id, count }) => [`${type} ${id}`, count]))
  return (useUser().replyList as ChatListRow[]).flatMap((chat) => {
    const count = counts.get(`${chat.type} ${chat.sender}`)
    return count ? { chat, count } : []
  })
}

/** Searches friends, groups and messages in the local database. */
export async function searchLocalData(keyword: string, kinds: readonly ResultKind[], db: Database): Promise<SearchResults | undefined> {
  if (!keyword)
    return undefined
  const includes = (kind: ResultKind) => kinds.includes(kind)
  const [friends, groups, hits] = await Promise.all([
    includes(RESULT_KIND.friends) ? findFriends(keyword, undefined, db) : [],
    includes(RESULT_KIND.groups) ? findGroups(keyword, db) : [],
    includes(RESULT_KIND.messages) ? searchChats(keyword, db) : [],
  ])
  return { keyword, friends, groups, chats: sortLikeChatList(hits) }
}
