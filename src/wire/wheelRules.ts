/** The rules of the prize wheel, used by the server and for the text shown to players */

/** The points to collect, paid out at the end */
export const TARGET_POINTS = 50
export const TARGET_INGOTS = 20
export const FIRST_SPINS = 6
export const DURATION_DAYS = 3
/** Extra spins for watched advertisements and for friends who help */
export const EXTRA_SPINS = { watched: 2, newUser: 2, regularUser: 1 } as const
/** How often they count per game; unlimited for new users */
export const MAX_EXTRA_SPINS = { watched: 5, regularUsers: 20 } as const
