import type { ChatListRow } from '@/data/chats/conversations'
import type { Contact } from '@/data/people/users'
import type { ChatMatchCount } from '@/data/search/searchMessages'
import type { GroupRow } from '@/data/types'
import type { Database } from '@/db/database'
import { findGroups } from '@/data/people/groups'
import { findFriends } from '@/data/people/users'
import { countMatchesPerChat } from '@/data/search/searchMessages'
import { useUser } from '@/store/user'

/** The kinds of search results. The numbers are the values of `type` in the URL of the page `queryIndex`. */
export const RESULT_KIND = { friends: 0, groups: 1, messages: 4 } as const
export type ResultKind = typeof RESULT_KIND[keyof typeof RESULT_KIND]

export interface ChatWithMatches {
  chat: ChatListRow
  count: number
}

export interface SearchResults {
  /** The keyword for which these results were found. The search field may already contain another one. */
  keyword: string
  friends: Contact[]
  groups: GroupRow[]
  /** Chats with matching messages, in the order of the chat list */
  chats: ChatWithMatches[]
}

function sortLikeChatList(hits: ChatMatchCount[]): ChatWithMatches[] {
  const counts = new Map(hits.map(({ type, id, count }) => [`${type} ${id}`, count]))
  return (useUser().replyList as ChatListRow[]).flatMap((chat) => {
    const count = counts.get(`${chat.type} ${chat.sender}`)
    return count ? { chat, count } : []
  })
}

/**
 * Searches friends, groups and messages in the local database, but only the given kinds. Returns undefined without a
 * keyword.
 */
export async function searchLocalData(keyword: string, kinds: readonly ResultKind[], db: Database): Promise<SearchResults | undefined> {
  if (!keyword)
    return undefined
  const includes = (kind: ResultKind) => kinds.includes(kind)
  const [friends, groups, hits] = await Promise.all([
    includes(RESULT_KIND.friends) ? findFriends(keyword, undefined, db) : [],
    includes(RESULT_KIND.groups) ? findGroups(keyword, db) : [],
    includes(RESULT_KIND.messages) ? countMatchesPerChat(keyword, db) : [],
  ])
  return { keyword, friends, groups, chats: sortLikeChatList(hits) }
}
