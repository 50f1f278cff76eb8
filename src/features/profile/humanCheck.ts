import { taskProgress, verifyAnswer } from '@/api/user'
import { raise } from '@/frame/news'
import { get_clientid } from '@/session/clientId'

declare module '@/frame/news' {
  interface News {
    /** The user has shown to be a person. */
    kvt_check: void
  }
}

/** What the user is asked: a text, or the name of a picture */
export const fetchQuestion = async (): Promise<string> => (await taskProgress(await get_clientid())).data.q

/** Rejects when it isn't the answer. */
export async function answerQuestion(answer: string): Promise<void> {
  await verifyAnswer(answer)
  raise('kvt_check')
}
