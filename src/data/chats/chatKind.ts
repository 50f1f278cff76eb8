import type { ChatKey, ChatKind } from '../types'
import type { Id } from '@/common/ids'
import type { WithAction } from '@/wire/packets'
import { useUser } from '@/store/user'
import { kindOf } from '@/wire/packets'

/** The kind of chat that a packet or a row belongs to, by its action */
export const chatType = (packet: WithAction): ChatKind => kindOf(packet)?.chat ?? 'chat'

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
