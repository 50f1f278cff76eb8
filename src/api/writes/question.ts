import { fromHere } from '@/frame/fromHere'
import { confirm, tell } from '@/frame/overlays'
import { topPage } from '@/frame/stack/stack'

export const DONE_BEFORE = '刚才那次已经成功，要再来一次吗？'

export type Questions = ReturnType<typeof createQuestions>

/** Speaks to the user about an earlier attempt, only while the page that sent the request is on top. */
export function createQuestions() {
  const isHere = topPage() ? fromHere() : async () => true
  return {
    /** Whether the user wants it a second time; nothing when the user has gone back. */
    async askToRepeat(question: string): Promise<boolean | undefined> {
      if (await isHere())
        return confirm(question, { confirmText: '再来一次', cancelText: '不用了', firm: true })
    },
    async tell(text: string): Promise<void> {
      if (await isHere())
        await tell(text, { confirmText: '知道了' })
    },
  }
}
