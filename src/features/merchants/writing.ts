import { addEvaluate, storeEnter, storeEvaluateList } from '@/api/merchant'
import { raise } from '@/frame/news'
import { useUser } from '@/store/user'
import { publishOnce } from '../publishing/publishOnce'

declare module '@/frame/news' {
  interface News {
    /** A review was accepted. */
    evaluate_success: void
    /** An application waits for the desk. */
    to_examine_success: void
  }
}

/** Says how a visit to a merchant was. */
export async function review(...[text]: Parameters<typeof addEvaluate>): Promise<void> {
  async function latest() {
    const { content: reviews } = (await storeEvaluateList(text.storeId, 0)).data
    const own = reviews.filter(({ anonymity, userName }) => anonymity || userName === useUser().user?.name)
    return own.map(({ content, createTime }) => ({ text: content, createTime }))
  }
  await publishOnce(`review ${text.storeId}`, { ...text, text: text.content }, latest, () => addEvaluate(text))
  raise('evaluate_success')
}

/** Applies to become a merchant, or to change what one is. */
export async function apply(...[form]: Parameters<typeof storeEnter>): Promise<void> {
  await storeEnter(form)
  raise('to_examine_success')
}
