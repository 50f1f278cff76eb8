/**
 * The formats of messages, with the number sent and stored and the text for quotes and forwarded records. `listed`
 * replaces the label in the chat list; details such as a file's name are added in `data/content/preview.ts`. Their
 * components are in `components/messages/messageComponents.ts`, their menus in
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
  /** Without a label, because each emoticon has its own name */
  emoticon: { format: 15 },
  account: { format: 18, label: '[公众号]', listed: '[公众号名片]' },
  /** Contains the text of the invitation. */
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

/** The number of each format, such as `FORMAT.picture` */
export const FORMAT = Object.fromEntries(entries.map(([name, { format }]) => [name, format])) as { [Name in FormatName]: typeof table[Name]['format'] }

const byNumber = new Map(entries.map(([name, entry]) => [entry.format, { name, ...entry }]))

/** Returns undefined for formats of newer apps. */
export const formatNameOf = (format: number): FormatName | undefined => byNumber.get(format)?.name

export const labelOfFormat = (format: number): string | undefined => byNumber.get(format)?.label

export function chatListLabelOf(format: number): string | undefined {
  const entry = byNumber.get(format)
  return (entry?.listed ?? entry?.label) || undefined
}
