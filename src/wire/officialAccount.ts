/** What a tap on an entry of an account's menu does */
export const MENU_ENTRY = {
  /** Asks the account's webhook for what the entry's `code` names. */
  question: 1,
  /** Opens `content`, a page of the app or of the web. */
  page: 2,
  /** `content` is the account's answer. */
  answer: 3,
} as const

/** What an account hears at its own address: a typed text, or the entry of its menu that was tapped */
export type OfficialWebhookMessage = { action: 'text', content: string, format: 0 } | { action: 'menu', content: string, uid: number }

export interface OfficialAnswer {
  /** Of `FORMAT` */
  format?: number
  content?: unknown
  [field: string]: unknown
}
