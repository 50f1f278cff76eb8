import { confirm, showAlert } from '@/frame/overlays'
import { topPage } from '@/frame/stack/stack'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'

export const ALREADY_DONE_QUESTION = '刚才那次已经成功，要再来一次吗？'

export type RepeatDialogs = ReturnType<typeof createRepeatDialogs>

/** Creates the dialogs about an earlier attempt. They are shown only while the page that sent the request is on top. */
export function createRepeatDialogs() {
  const canContinue = topPage() ? createStillOnPageCheck() : async () => true
  return {
    /** Asks whether to repeat the write; returns undefined if the user has left the page. */
    async askToRepeat(question: string): Promise<boolean | undefined> {
      const isRepeated = await canContinue() && await confirm(question, { confirmText: '再来一次', cancelText: '不用了', ignoresBackKey: true })
      // The question is also cancelled when its page closes, which is no answer.
      return await canContinue() ? isRepeated : undefined
    },
    async tell(text: string): Promise<void> {
      if (await canContinue())
        await showAlert(text, { confirmText: '知道了' })
    },
  }
}
