/** The server's texts for refusing a message. The chat recognises the reason by the text. */
export const BLOCKED_BY_PEER = '您已被对方拉黑'
export const NOT_A_FRIEND = '你还不是对方的朋友'
