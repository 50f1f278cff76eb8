import type { PendingWrite } from './pendingWrites'
import type { Attempt } from './write'
import { markLost, removeLostAttempts, removePending, savePendingWrite } from './pendingWrites'
import { unlessRefused } from './write'

/** Sends a write and keeps it as pending until its answer has come. */
export async function sendWrite<Answer>({ server, questions, fresh, lost, hasKey, isDone, firstStands }: Attempt<Answer>, write: PendingWrite): Promise<Answer> {
  const { owner, isRefusal } = server
  savePendingWrite(owner, write)
  try {
    const answer = await server.ask(hasKey ? write.number : undefined)
    removePending(owner, write)
    removeLostAttempts(owner, write.what)
    return answer
  }
  catch (error) {
    markLost(owner, write)
    if (!isRefusal(error))
      throw error
    const isSet = lost.length > 0 && isDone && await unlessRefused(server, isDone())
    // A refused retry says nothing of the attempt before it.
    if (write.number === fresh.number || !hasKey)
      removePending(owner, write)
    if (!isSet)
      throw error
    removeLostAttempts(owner, write.what)
    if (firstStands && !lost.every(({ isSame }) => isSame))
      await questions.tell(firstStands)
    return server.success
  }
}
