/** The rules of the prize wheel. The server applies them, and the app shows them to players. */

/** How many points a player must collect. They are paid out when the game is completed. */
export const TARGET_POINTS = 50
export const TARGET_INGOTS = 20
export const FIRST_SPINS = 6
export const DURATION_DAYS = 3
/**
 * How many extra spins a player gets for each watched advertisement and for each friend who helps. New users count
 * more.
 */
export const EXTRA_SPINS = { watched: 2, newUser: 2, regularUser: 1 } as const
/** How many advertisements and helping friends earn extra spins in one game. Friends who are new users always do. */
export const MAX_EXTRA_SPINS = { watched: 5, regularUsers: 20 } as const
