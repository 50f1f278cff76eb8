import { addEvaluate, storeEnter } from '@/api/merchants'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The user's review was accepted. */
    evaluate_success: void
    /** An application to become a merchant was submitted and awaits approval. */
    to_examine_success: void
  }
}

export async function publishReview(...[text]: Parameters<typeof addEvaluate>): Promise<void> {
  await addEvaluate(text)
  emitAppEvent('evaluate_success')
}

export async function submitApplication(...[form]: Parameters<typeof storeEnter>): Promise<void> {
  await storeEnter(form)
  emitAppEvent('to_examine_success')
}
