import { confirm, showAlert } from '@/frame/overlays'
import { createPageGuard } from '@/frame/pageGuard'
import { topPage } from '@/frame/stack/stack'

export const ALREADY_DONE = '刚才那次已经成功，要再来一次吗？'

export type RepeatDialogs = ReturnType<typeof createRepeatDialogs>

/** Asks the user about an earlier attempt, but only while the page that sent the request is still on top. */
export function createRepeatDialogs() {
  const canContinue = topPage() ? createPageGuard() : async () => true
  return {
    /** Whether the user wants to repeat the write; undefined if the page has been left */
    async askToRepeat(question: string): Promise<boolean | undefined> {
      if (await canContinue())
        return confirm(question, { confirmText: '再来一次', cancelText: '不用了', ignoresBackKey: true })
    },
    async tell(text: string): Promise<void> {
      if (await canContinue())
        await showAlert(text, { confirmText: '知道了' })
    },
  }
}
