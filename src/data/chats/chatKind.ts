import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import { useUser } from '@/store/user'

/** The kind of chat that a packet or a row belongs to, by its action */
export function chatType({ action }: { action: Id | null }): ChatKind {
  const code = Number(action)
  if (code === 2)
    return 'system'
  if (code === 3 || code === 4 || (code >= 300 && code < 399))
    return 'group'
  if (code === 5)
    return 'service'
  if (code === 6)
    return 'interaction'
  if (code >= 200 && code < 300)
    return 'official'
  return 'chat'
}

/** The chat with a peer, as pages name it in their query */
export const chatKey = (peer: Id, action: Id): ChatKey => ({ type: chatType({ action }), id: Number(peer) })

export const sameChat = (one: ChatKey | undefined, other: ChatKey): boolean => one?.type === other.type && one.id === other.id

/** A chat in one text, as a key */
export const chatCode = ({ type, id }: ChatKey): string => `${type} ${id}`

/** The chat that stands on the screen */
export function openChat(): ChatKey | undefined {
  const { id, action } = useUser().routePath
  return id && action ? chatKey(id, action) : undefined
}

/** The chat that a stored message belongs to */
export function chatOf({ type, sender, receiver }: { type: string, sender: number, receiver: number }, me: number): ChatKey {
  return { type: type as ChatKind, id: type !== 'group' && sender === me ? receiver : sender }
}
