/** Why one of the user's own messages didn't arrive, as its row keeps it in `fail` */
export const FAILED_BY = {
  nothing: 0,
  /** No answer came, or the server refused. */
  sending: 1,
  /** The other side has blocked the user. */
  blocked: 2,
  /** The other side doesn't have the user among its friends. */
  noFriend: 3,
} as const
