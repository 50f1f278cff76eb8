import { messageTypeA1002, removeBankCard, setDefaultCard } from '@/api/bankCard'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user's bank cards have changed: a card was added, removed or made the default. */
    refresh_card: void
  }
}

/** Wraps a request that changes the user's bank cards: afterwards, pages displaying the cards reload. */
const withCardRefresh = <Given extends unknown[]>(change: (...given: Given) => Promise<unknown>) => async (...given: Given): Promise<void> => {
  await change(...given)
  emitAppEvent('refresh_card')
}

/** Adds a bank card, confirmed by the code sent to the card's phone number. */
export const addCard = withCardRefresh(messageTypeA1002)
export const removeCard = withCardRefresh(removeBankCard)
export const makeDefaultCard = withCardRefresh(setDefaultCard)
