/** The chats to which a message can be shared through the older endpoint */
export interface ShareTargets {
  title: string
  /** A short version of the message */
  simplecontent: string
  dialogs: { cid: number, type: string, title: string, avatar: string }[]
  friends: { letter: string, list: { fuid: number, remark: string, avatar: string }[] }[]
  groups: { id: number, name: string, pic: string }[]
}

/** Instructions that some servers return instead of the requested data */
export interface Report {
  message?: string
  redirect?: string
  /** "redirect" opens the next page without showing a message. */
  type?: string
  url?: string
  act?: string
}
