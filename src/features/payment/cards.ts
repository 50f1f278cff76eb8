import { messageTypeA1002, removeBankCard, setDefaultCard } from '@/api/bankCard'
import { raise } from '@/frame/news'

declare module '@/frame/news' {
  interface News {
    /** A card was bound or removed, or another one is the default. */
    refresh_card: void
  }
}

/** Changes the user's cards; whoever shows them reads them anew. */
const changing = <Given extends unknown[]>(change: (...given: Given) => Promise<unknown>) => async (...given: Given): Promise<void> => {
  await change(...given)
  raise('refresh_card')
}

/** Binds a card by the code that its telephone got. */
export const bindCard = changing(messageTypeA1002)
export const removeCard = changing(removeBankCard)
export const preferCard = changing(setDefaultCard)
