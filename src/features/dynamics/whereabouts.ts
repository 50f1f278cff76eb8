import { shallowRef } from 'vue'

/** Where the user is, as far as the feeds have found out. Comments tell it; nobody is asked for it once more. */
export const whereabouts = shallowRef({ province: '', city: '' })
