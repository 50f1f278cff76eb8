import type { Component } from 'vue'
import type { MessageRow } from '@/data/types'
import { readJson } from '@/common/json'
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

/** These are plain text: what people type, and an invitation to a meeting. */
const TEXTS = new Set([0, 30])

/** What draws a message, by its format. A new kind is one file and one line. */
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

/** What has no picture of its own, or can't be read, shows its label. */
export function kindOf({ format, content }: MessageRow): Component<MessageProps> {
  const readable = TEXTS.has(format) || readJson(content)
  return readable && kinds[format] ? kinds[format] : LabelMessage
}
