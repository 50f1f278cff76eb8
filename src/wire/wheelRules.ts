/** What the wheel is played by. The server follows it, and what players read is written from it. */

/** Points that are collected, and paid out at the end */
export const TARGET = 50
export const INGOTS = 20
export const FIRST_SPINS = 6
export const LASTS_DAYS = 3
/** What earns further spins */
export const SPINS = { watched: 2, newUser: 2, regularUser: 1 } as const
/** So often they count in one activity; new users always do. */
export const MOST = { watched: 5, regularUsers: 20 } as const
