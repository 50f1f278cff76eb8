import { shallowRef } from 'vue'

/**
 * The user's province and city, found for the feed of nearby posts. New comments contain them without requesting the
 * position again.
 */
export const feedLocation = shallowRef({ province: '', city: '' })
