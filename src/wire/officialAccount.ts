/** The `type` of an item in an official account's menu, which decides what tapping it does */
export const MENU_ENTRY = {
  /** Tapping the menu item sends its `code` to the official account's webhook, which answers. */
  question: 1,
  /** Tapping the menu item opens its `content`: a page of the app, or a website. */
  page: 2,
  /** Tapping the menu item shows its `content` as a reply from the official account. */
  answer: 3,
} as const

/** What the app sends to an official account's webhook: the user's message, or the code of a tapped menu item */
export type OfficialWebhookMessage = { action: 'text', content: string, format: 0 } | { action: 'menu', content: string, uid: number }

export interface OfficialWebhookReply {
  /** The message format of the webhook's answer, one of `FORMAT` */
  format?: number
  content?: unknown
  [field: string]: unknown
}
