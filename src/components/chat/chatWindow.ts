import type { InjectionKey, Ref } from 'vue'
import type { MessageKey } from '@/data/messages/messageKey'
import type { MessageWithFile } from '@/data/types'
import { inject } from 'vue'

/** What a message asks of the window that it stands in */
export interface ChatWindow {
  /** The chat as its title names it */
  friendName: Ref<string>
  /** The author as the user knows them: by the remark, the name in the group, the name of their own */
  nameOf: (row: MessageWithFile) => string
  /** Sends a message that didn't arrive once more. */
  resend: (row: MessageWithFile) => void
  /** Puts the author's name into the text. */
  mention: (row: MessageWithFile) => void
  /** Puts a recalled text back into the field. */
  reInput: (text: string) => void
  /** Tells who has read an own message in a group. */
  showReaders: (row: MessageWithFile) => void
  /** Writes down what is said in a voice; what was heard so far stands in `convertText`. */
  convert: (row: MessageWithFile) => void
  convertText: ReadonlyMap<MessageKey, string>
  openProfile: (row: MessageWithFile) => void
}

export const chatWindowKey: InjectionKey<ChatWindow> = Symbol('chat window')

export function useChatWindow(): ChatWindow {
  return inject(chatWindowKey)!
}
