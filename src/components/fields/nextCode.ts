/** When the next code can be had, by what it is for and where it goes: who leaves the button and comes back finds it still counting. */
export const nextCode = new Map<string, number>()
