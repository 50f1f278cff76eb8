/** What the server answers to a message that its receiver doesn't want; the chat window tells these apart. */
export const BLOCKED_BY_PEER = '您已被对方拉黑'
export const NOT_A_FRIEND = '你还不是对方的朋友'
