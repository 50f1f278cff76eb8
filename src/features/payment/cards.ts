import { messageTypeA1002, removeBankCard, setDefaultCard } from '@/api/bankCard'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user's bank cards, or the default one, have changed. */
    refresh_card: void
  }
}

/** Wraps a request that changes the user's cards, so that pages displaying them reload. */
const withCardRefresh = <Given extends unknown[]>(change: (...given: Given) => Promise<unknown>) => async (...given: Given): Promise<void> => {
  await change(...given)
  emitAppEvent('refresh_card')
}

/** Adds a bank card, confirmed by the code sent to its phone number. */
export const addCard = withCardRefresh(messageTypeA1002)
export const removeCard = withCardRefresh(removeBankCard)
export const makeDefaultCard = withCardRefresh(setDefaultCard)
