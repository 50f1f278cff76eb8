/** What can be muted, as the server numbers it */
export const MUTED = { chat: 1, group: 2, system: 3, official: 4, service: 5, interaction: 6 } as const
export type DisturbType = typeof MUTED[keyof typeof MUTED]
