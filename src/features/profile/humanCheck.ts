import { taskProgress, verifyAnswer } from '@/api/user'
import { emitAppEvent } from '@/frame/appEvents'
import { get_clientid } from '@/session/clientId'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user has passed the check for robots. */
    kvt_check: void
  }
}

/** Returns the question for the check: a text or the name of a picture. */
export const fetchHumanCheck = async (): Promise<string> => (await taskProgress(await get_clientid())).data.q

/** Rejects if the answer is wrong. */
export async function answerHumanCheck(answer: string): Promise<void> {
  await verifyAnswer(answer)
  emitAppEvent('kvt_check')
}
