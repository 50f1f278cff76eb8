import { hint_text } from '@/frame/overlays'
import { isNoResponseError, NO_CONNECTION } from './client'

/** How to reach a state, such as "liked", through an endpoint that can only toggle it */
interface Toggle<State> {
  /** Toggles the state and returns the new one. */
  toggle: () => Promise<State>
  fetchState: () => Promise<State>
  isReached: (state: State) => boolean
}

/** What was toggled by requests whose response got lost, so that the current state is unknown */
const unknownStates = new Set<string>()

/**
 * Toggles a state on the server and returns the resulting state. The caller must know that the wanted state isn't
 * reached yet. After a lost response, the state is fetched before toggling again, so that a retry can't undo the first
 * attempt.
 */
export async function toggleWithSafeRetry<State>(what: string, { toggle, fetchState, isReached }: Toggle<State>): Promise<State> {
  async function refreshState(): Promise<State> {
    const state = await fetchState()
    unknownStates.delete(what)
    return state
  }
  const state = unknownStates.has(what) ? await refreshState() : undefined
  if (state !== undefined && isReached(state))
    return state
  try {
    return await toggle()
  }
  catch (error) {
    if (!isNoResponseError(error))
      throw error
    unknownStates.add(what)
    const currentState = await refreshState()
    if (!isReached(currentState))
      hint_text(NO_CONNECTION)
    return currentState
  }
}
