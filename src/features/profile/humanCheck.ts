import { taskProgress, verifyAnswer } from '@/api/user'
import { emitAppEvent } from '@/frame/appEvents'
import { get_clientid } from '@/session/clientId'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user has answered the question that keeps robots out. */
    kvt_check: void
  }
}

/** Returns the question with which users prove that they aren't robots: a text, or the file name of a picture. */
export const fetchHumanCheckQuestion = async (): Promise<string> => (await taskProgress(await get_clientid())).data.q

/** Sends the user's answer to the server. Rejects if it's wrong. */
export async function submitHumanCheckAnswer(answer: string): Promise<void> {
  await verifyAnswer(answer)
  emitAppEvent('kvt_check')
}
