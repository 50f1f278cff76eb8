import type { PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { markResponseLost, removeEarlierAttempts, removePendingWrite, savePendingWrite } from './pendingWrites'
import { undefinedIfRefused } from './write'

/**
 * Sends a write, which is stored as pending until its response arrives. If the server refuses a retry because the first
 * attempt has worked, returns a success.
 */
export async function sendAsPendingWrite<Result>({ server, dialogs, newWrite, earlierAttempts, hasKey, isDone, firstVersionKept }: Attempt<Result>, write: PendingWrite): Promise<Result> {
  const { owner, isRefusal } = server
  savePendingWrite(owner, write)
  try {
    const result = await server.send(hasKey ? write.number : undefined)
    removePendingWrite(owner, write)
    removeEarlierAttempts(owner, write.what)
    return result
  }
  catch (error) {
    markResponseLost(owner, write)
    if (!isRefusal(error))
      throw error
    const isSet = earlierAttempts.length > 0 && isDone && await undefinedIfRefused(server, isDone())
    // The refusal of a retry doesn't tell whether the first attempt has worked, so that one stays pending.
    if (write.number === newWrite.number || !hasKey)
      removePendingWrite(owner, write)
    if (!isSet)
      throw error
    removeEarlierAttempts(owner, write.what)
    if (firstVersionKept && !earlierAttempts.every(({ isSame }) => isSame))
      await dialogs.tell(firstVersionKept)
    return server.success
  }
}
