/** Reasons for which the server refuses a message; the chat distinguishes them by their text. */
export const BLOCKED_BY_PEER = '您已被对方拉黑'
export const NOT_A_FRIEND = '你还不是对方的朋友'
