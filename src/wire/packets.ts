/** What the channel carries, by name. */
export const ACTION = {
  /** Somebody has come into a live room: told to all in it */
  liveEntered: 700,
  liveLeft: 701,
  liveMessage: 702,
  /** An anchor whom the user follows has begun or ended a broadcast. */
  liveFollowed: 703,
  liveManagers: 704,
  liveLikes: 705,
  liveGift: 706,
  /** Answers who has just come in */
  liveWelcome: 707,

  trainOrder: 800,

  wechatPaid: 1100,
  wechatFailed: 1101,
  cardPaid: 1102,
  cardFailed: 1103,
} as const
