import { shallowRef } from 'vue'

/**
 * The user's province and city, as found by the nearby feed. Comments display it; the position isn't requested again
 * for them.
 */
export const feedLocation = shallowRef({ province: '', city: '' })
