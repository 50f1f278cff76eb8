/** When the next code can be had, by what it is for and where it goes: who leaves the button and comes back finds it still counting. */
export const nextCode = new Map<string, number>()

/** Codes for payments are paced by order and card, those for new cards by their number: another one gets its code at once. */
export const purposeOf = (type: string, telephone: string, { mvrxOrderNo, cardId, cardNumber = '' }: Record<string, unknown>): string =>
  `${type} ${mvrxOrderNo === undefined ? `${telephone} ${cardNumber}` : `${mvrxOrderNo} ${cardId}`}`
