/** The older way to hand one message on: the server knows it, and lists where it can go. */
export interface ShareTargets {
  title: string
  /** The message in a few words */
  simplecontent: string
  dialogs: { cid: number, type: string, title: string, avatar: string }[]
  friends: { letter: string, list: { fuid: number, remark: string, avatar: string }[] }[]
  groups: { id: number, name: string, pic: string }[]
}

/** What a server says in place of the data that a page asked for */
export interface Report {
  message?: string
  redirect?: string
  /** "redirect" leads on at once, without a word. */
  type?: string
  url?: string
  act?: string
}
