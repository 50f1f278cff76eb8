/**
 * A format of messages: `format` is the number that is sent and stored, `label` the text in quotes and forwarded
 * records, and `listed` the text in the chat list if it differs. `data/content/preview.ts` adds details such as a
 * file's name. A new format also needs a component in `components/messages/messageComponents.ts` and a menu in
 * `pages/dialog/messageActions/menuEntries.ts`.
 */
interface MessageFormat {
  format: number
  label?: string
  listed?: string
}

const table = {
  text: { format: 0 },
  picture: { format: 1, label: '[图片]' },
  voice: { format: 2, label: '[语音]' },
  video: { format: 3, label: '[视频]' },
  file: { format: 4, label: '[文件]' },
  place: { format: 5, label: '[位置]' },
  link: { format: 6, label: '[图文]', listed: '[链接]' },
  articles: { format: 7, label: '[多图文]', listed: '[文章]' },
  person: { format: 14, label: '[名片]' },
  /** Emoticons have no label, because quotes and the chat list show each emoticon's own name. */
  emoticon: { format: 15 },
  account: { format: 18, label: '[公众号]', listed: '[公众号名片]' },
  /** An invitation to a meeting. The chat list shows the invitation's text instead of a label. */
  meeting: { format: 30, label: '[会议]', listed: '' },
  liveRoom: { format: 60, label: '[直播]', listed: '[直播分享]' },
  merchant: { format: 61, label: '[线下商户]', listed: '[线下商户分享]' },
  redPacket: { format: 62, label: '[工分红包]' },
  redPacketTaken: { format: 63, label: '[工分红包]', listed: '' },
  charity: { format: 64, label: '[Orvane公益]' },
  wheel: { format: 65, label: '[工分大转盘]' },
  dynamic: { format: 66, label: '[动态]' },
  hotel: { format: 67, label: '[酒店民宿]' },
  idleGoods: { format: 68, label: '[Orvane闲置]' },
  foreshow: { format: 69, label: '[直播预告]' },
  record: { format: 70, label: '[聊天记录]' },
  goods: { format: 71, label: '[商品]' },
  order: { format: 72, label: '[商品订单]' },
  pointsGoods: { format: 73, label: '[工分商品]' },
} as const satisfies Record<string, MessageFormat>

export type FormatName = keyof typeof table

const entries = Object.entries(table) as [FormatName, MessageFormat][]

/** The numbers of all message formats by name, such as `FORMAT.picture` */
export const FORMAT = Object.fromEntries(entries.map(([name, { format }]) => [name, format])) as { [Name in FormatName]: typeof table[Name]['format'] }

const formatsByNumber = new Map(entries.map(([name, entry]) => [entry.format, { name, ...entry }]))

/** Returns the name of a message format, such as "picture", or undefined for formats that only newer apps know. */
export const messageFormatNameOf = (format: number): FormatName | undefined => formatsByNumber.get(format)?.name

export const quoteLabelOf = (format: number): string | undefined => formatsByNumber.get(format)?.label

export function chatListLabelOf(format: number): string | undefined {
  const entry = formatsByNumber.get(format)
  return (entry?.listed ?? entry?.label) || undefined
}
