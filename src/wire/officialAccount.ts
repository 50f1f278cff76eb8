/** What tapping an item in an official account's menu does */
export const MENU_ENTRY = {
  /** Sends the item's `code` to the account's webhook. */
  question: 1,
  /** Opens `content`, a page of the app or a website. */
  page: 2,
  /** Shows `content` as the account's reply. */
  answer: 3,
} as const

/** Sent to an official account's webhook: a message, or a tapped menu item */
export type OfficialWebhookMessage = { action: 'text', content: string, format: 0 } | { action: 'menu', content: string, uid: number }

export interface OfficialWebhookReply {
  /** One of `FORMAT` */
  format?: number
  content?: unknown
  [field: string]: unknown
}
