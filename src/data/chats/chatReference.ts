import type { ChatKind, ChatReference } from '../types'
import type { Id } from '@/common/ids'
import type { WithAction } from '@/wire/packets'
import { useUser } from '@/store/user'
import { packetDefinitionOf } from '@/wire/packets'

/** Returns the kind of chat, such as a group, that a packet or stored message belongs to. */
export const chatType = (packet: WithAction): ChatKind => packetDefinitionOf(packet)?.chat ?? 'chat'

/** Creates the reference to a chat from the peer's id and a packet's `action`, which tells the kind of chat. */
export const createChatReference = (peer: Id, action: Id): ChatReference => ({ type: chatType({ action }), id: Number(peer) })

export const isSameChat = (one: ChatReference | undefined, other: ChatReference): boolean => one?.type === other.type && one.id === other.id

/** Formats a reference to a chat as a string key, because maps don't find equal objects. */
export const formatChatKey = ({ type, id }: ChatReference): string => `${type} ${id}`

export function getOpenChat(): ChatReference | undefined {
  const { id, action } = useUser().routePath
  return id && action ? createChatReference(id, action) : undefined
}

export function chatReferenceOfMessage({ type, sender, receiver }: { type: string, sender: number, receiver: number }, me: number): ChatReference {
  return { type: type as ChatKind, id: type !== 'group' && sender === me ? receiver : sender }
}
