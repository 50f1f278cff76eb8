/** The chats to which the user can share a message through the older endpoint `/dialog/share` */
export interface ShareTargets {
  title: string
  /** The message to forward in short: its kind in brackets, or the beginning of its text */
  simplecontent: string
  dialogs: { cid: number, type: string, title: string, avatar: string }[]
  friends: { letter: string, list: { fuid: number, remark: string, avatar: string }[] }[]
  groups: { id: number, name: string, pic: string }[]
}

/** Returned by some servers instead of the requested data: a message for the user, or the page to open */
export interface Report {
  message?: string
  redirect?: string
  /** "redirect": the app opens the page in `redirect` without showing `message`. */
  type?: string
  url?: string
  act?: string
}
