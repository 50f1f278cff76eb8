/** The server's numbers for the kinds of chats and notices that users can mute */
export const MUTE_TYPE = { chat: 1, group: 2, system: 3, official: 4, service: 5, interaction: 6 } as const
export type DisturbType = typeof MUTE_TYPE[keyof typeof MUTE_TYPE]
