import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import type { WithAction } from '@/wire/packets'
import { useUser } from '@/store/user'
import { packetKindOf } from '@/wire/packets'

/** The kind of chat that a packet or row belongs to */
export const chatType = (packet: WithAction): ChatKind => packetKindOf(packet)?.chat ?? 'chat'

/** Creates a chat's key from the peer's id and the action in a page's query. */
export const createChatKey = (peer: Id, action: Id): ChatKey => ({ type: chatType({ action }), id: Number(peer) })

export const isSameChat = (one: ChatKey | undefined, other: ChatKey): boolean => one?.type === other.type && one.id === other.id

/** Formats a chat's key as a text, for use in maps. */
export const formatChatKey = ({ type, id }: ChatKey): string => `${type} ${id}`

/** The chat that is open on the screen */
export function getOpenChat(): ChatKey | undefined {
  const { id, action } = useUser().routePath
  return id && action ? createChatKey(id, action) : undefined
}

/** The chat that a stored message belongs to */
export function chatOf({ type, sender, receiver }: { type: string, sender: number, receiver: number }, me: number): ChatKey {
  return { type: type as ChatKind, id: type !== 'group' && sender === me ? receiver : sender }
}
