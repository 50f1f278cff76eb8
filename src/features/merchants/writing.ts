import { addEvaluate, storeEnter } from '@/api/merchants'
import { raise } from '@/frame/news'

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
  await addEvaluate(text)
  raise('evaluate_success')
}

/** Applies to become a merchant, or to change what one is. */
export async function apply(...[form]: Parameters<typeof storeEnter>): Promise<void> {
  await storeEnter(form)
  raise('to_examine_success')
}
