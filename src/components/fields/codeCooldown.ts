/**
 * When the next verification code can be requested, by `createCodeCooldownKey`. It's kept outside of the button, so
 * that the countdown continues when the user comes back.
 */
export const codeCooldowns = new Map<string, number>()

/**
 * Returns the key for `codeCooldowns`. Codes for payments are limited per order and card, those for adding a card per
 * card and phone number, all others per purpose and phone number.
 */
export const createCodeCooldownKey = (type: string, telephone: string, { mvrxOrderNo, cardId, cardNumber = '' }: Record<string, unknown>): string =>
  `${type} ${mvrxOrderNo === undefined ? `${telephone} ${cardNumber}` : `${mvrxOrderNo} ${cardId}`}`
