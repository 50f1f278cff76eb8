/** Values of a message's `fail` column: why one of the user's own messages wasn't delivered */
export const SEND_FAILURE = {
  nothing: 0,
  /** No response from the server, or a refusal for a reason that has no value of its own */
  sending: 1,
  /** The other person has blocked the user. */
  blocked: 2,
  /** The other person doesn't have the user as a friend. */
  noFriend: 3,
} as const
