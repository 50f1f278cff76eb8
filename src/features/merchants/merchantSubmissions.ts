import { addEvaluate, storeEnter } from '@/api/merchants'
import { emitAppEvent } from '@/frame/appEvents'

declare module '@/frame/appEvents' {
  interface AppEvents {
    /** The server has accepted the user's review of a merchant: pages with reviews reload. */
    evaluate_success: void
    /**
     * The user's application to become a merchant was submitted and awaits approval: the list of applications reloads.
     */
    to_examine_success: void
  }
}

export async function submitMerchantReview(...[review]: Parameters<typeof addEvaluate>): Promise<void> {
  await addEvaluate(review)
  emitAppEvent('evaluate_success')
}

export async function submitMerchantApplication(...[form]: Parameters<typeof storeEnter>): Promise<void> {
  await storeEnter(form)
  emitAppEvent('to_examine_success')
}
