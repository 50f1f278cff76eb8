import type { Component } from 'vue'
import type { MessageProps } from './props'
import type { MessageRow } from '@/data/types'
import type { FormatName } from '@/wire/formats'
import { readJson } from '@/common/json'
import { formatName } from '@/wire/formats'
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

/** What draws a message. A new kind is one file and one line, once `wire/formats.ts` has its number. */
const kinds: Partial<Record<FormatName, Component<MessageProps>>> = {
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

/** What people type, and an invitation to a meeting; the content of the others is JSON. */
const TEXTS = new Set<FormatName>(['text', 'meeting'])

/** What has no picture of its own, or can't be read, shows its label. */
export function kindOf({ format, content }: MessageRow): Component<MessageProps> {
  const name = formatName(format)
  return (name && (TEXTS.has(name) || readJson(content)) && kinds[name]) || LabelMessage
}
