import { hint_text } from '@/frame/overlays'
import { isUnanswered, NO_CONNECTION } from './client'

/** What an endpoint can only turn around, as a like */
interface Turn<State> {
  /** Answers how it stands then. */
  turn: () => Promise<State>
  look: () => Promise<State>
  isWanted: (state: State) => boolean
}

/** An answer got lost: nobody knows how these stand. */
const unsure = new Set<string>()

/**
 * Brings something to how the user wants it, and answers how it truly stands. After a lost answer that is looked up, at
 * once or before the next tap, which turns nothing that is already as he wants it.
 */
export async function turnTo<State>(what: string, { turn, look, isWanted }: Turn<State>): Promise<State> {
  async function find(): Promise<State> {
    const state = await look()
    unsure.delete(what)
    return state
  }
  const state = unsure.has(what) ? await find() : undefined
  if (state !== undefined && isWanted(state))
    return state
  try {
    return await turn()
  }
  catch (error) {
    if (!isUnanswered(error))
      throw error
    unsure.add(what)
    const state = await find()
    if (!isWanted(state))
      hint_text(NO_CONNECTION)
    return state
  }
}
