import type { Component } from 'vue'
import type { MessageRow } from '@/data/types'
import CardMessage from './CardMessage.vue'
import EmoticonMessage from './EmoticonMessage.vue'
import LabelMessage from './LabelMessage.vue'
import LinkMessage from './LinkMessage.vue'
import PlaceMessage from './PlaceMessage.vue'
import RecordMessage from './RecordMessage.vue'
import TextMessage from './TextMessage.vue'
import VoiceMessage from './VoiceMessage.vue'

export interface MessageProps {
  row: MessageRow
  /** The user wrote it. */
  own: boolean
}

/** What draws a message, by its format. A new kind is one file and one line; the rest shows its label. */
const kinds: Record<number, Component<MessageProps>> = {
  0: TextMessage,
  2: VoiceMessage,
  5: PlaceMessage,
  6: LinkMessage,
  14: CardMessage,
  15: EmoticonMessage,
  18: CardMessage,
  30: CardMessage,
  70: RecordMessage,
}

export const kindOf = (format: number): Component<MessageProps> => kinds[format] ?? LabelMessage
