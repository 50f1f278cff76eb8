/*
 * Chooses the Vue component that draws a message. The number in the row's `format` is turned into
 * a name, the content is tested for being readable, and the name is then looked up in a table.
 * Several names share a component, such as the cards for people, accounts and meetings. Whatever
 * fails at one of these steps ends at `LabelMessage`, so a caller gets a component for every row.
 */
import type { Component } from 'vue'
import type { MessageProps } from './messageProps'
import type { MessageRow } from '@/data/types'
import type { FormatName } from '@/wire/formats'
import { tryParseJson } from '@/common/json'
import { messageFormatNameOf } from '@/wire/formats'
import ArticleMessage from './ArticleMessage.vue'
import CardMessage from './CardMessage.vue'
import DynamicMessage from './DynamicMessage.vue'
import EmoticonMessage from './EmoticonMessage.vue'
import FileMessage from './FileMessage.vue'
import ForeshowMessage from './ForeshowMessage.vue'
import GoodsMessage from './GoodsMessage.vue'
import LabelMessage from './LabelMessage.vue'
import LinkMessage from './LinkMessage.vue'
import LiveMessage from './LiveMessage.vue'
import MerchantMessage from './MerchantMessage.vue'
import PictureMessage from './PictureMessage.vue'
import PlaceMessage from './PlaceMessage.vue'
import RecordMessage from './RecordMessage.vue'
import RedPacketMessage from './RedPacketMessage.vue'
import SharedMessage from './SharedMessage.vue'
import TextMessage from './TextMessage.vue'
import VideoMessage from './VideoMessage.vue'
import VoiceMessage from './VoiceMessage.vue'

/** The component for each kind of message. `wire/formats.ts` lists what else a new kind needs. */
const COMPONENTS: Partial<Record<FormatName, Component<MessageProps>>> = {
  text: TextMessage,
  picture: PictureMessage,
  voice: VoiceMessage,
  video: VideoMessage,
  file: FileMessage,
  place: PlaceMessage,
  link: LinkMessage,
  articles: ArticleMessage,
  person: CardMessage,
  emoticon: EmoticonMessage,
  account: CardMessage,
  meeting: CardMessage,
  dynamic: DynamicMessage,
  liveRoom: LiveMessage,
  merchant: MerchantMessage,
  foreshow: ForeshowMessage,
  goods: GoodsMessage,
  order: GoodsMessage,
  record: RecordMessage,
  redPacket: RedPacketMessage,
  charity: SharedMessage,
  wheel: SharedMessage,
  hotel: SharedMessage,
  idleGoods: SharedMessage,
  pointsGoods: SharedMessage,
}

/** Formats whose content is plain text; the others contain JSON. */
const TEXT_FORMATS = new Set<FormatName>(['text', 'meeting'])

/** Returns the component that displays a message; `LabelMessage` if there is none or the content can't be parsed. */
export function messageComponentOf({ format, content }: MessageRow): Component<MessageProps> {
  const name = messageFormatNameOf(format)
  // The order matters: without a name there is nothing to look up, and plain text must skip the
  // JSON test, since "hello" isn't JSON and would end as a label. The parsed value serves only as
  // a test and is dropped. Content such as `null` parses to something falsy and gets the label
  // too, as does a named format without an entry in the table, which is why the table is
  // `Partial`.
  return (name && (TEXT_FORMATS.has(name) || tryParseJson(content)) && COMPONENTS[name]) || LabelMessage
}
