import type { InjectionKey, Ref } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageWithFile } from '@/data/types'
import { inject } from 'vue'

/** Functions that messages need from the chat page */
export interface ChatPageContext {
  /** The title of the chat */
  friendName: Ref<string>
  /**
   * Returns the name to display for a message's author: the user's own remark, the name in the group, or the author's
   * own name.
   */
  nameOf: (row: MessageWithFile) => string
  /** Sends a failed message again. */
  resend: (row: MessageWithFile) => void
  /** Inserts an @-mention of the author into the message field. */
  mention: (row: MessageWithFile) => void
  /** Puts a recalled text back into the message field. */
  reInput: (text: string) => void
  /** Shows which members have read one of the user's own group messages. */
  showReaders: (row: MessageWithFile) => void
  /** Transcribes a voice message; the text is then in `convertText`. */
  convert: (row: MessageWithFile) => void
  /** The current day, on which texts such as "yesterday" depend */
  today: Readonly<Ref<string>>
  convertText: ReadonlyMap<MessageKey, string>
  openProfile: (row: MessageWithFile) => void
}

export const chatPageContextKey: InjectionKey<ChatPageContext> = Symbol('chat window')

export function useChatPageContext(): ChatPageContext {
  return inject(chatPageContextKey)!
}
