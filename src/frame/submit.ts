import type { DialogOptions } from './overlays'
import { ref } from 'vue'
import { confirm, hint_text, withLoadingMask } from './overlays'
import { usePage } from './page'
import { createStillOnPageCheck } from './stillOnPageCheck'

/** Time for reading the success message, before the page closes or the button can be used again */
const SUCCESS_DELAY_MS = 1500
export const STORAGE_FULL_MESSAGE = '手机存储空间不足，请清理后重试'

export interface SubmitOptions {
  /** Message shown instead of the server's reason if a request fails */
  failure?: string
  /** Message shown after success */
  success?: string
  /**
   * Closes the page after success, or runs this function instead. If another page covers this one, waits until this one
   * is on top again.
   */
  close?: boolean | (() => unknown)
  /**
   * Enables the button immediately after success, as for a switch, instead of after the time for reading the message.
   */
  isRepeatable?: boolean
}

/**
 * Makes sure that the user knows that something has failed. A failed request has already shown the server's reason;
 * `failure`, if given, replaces that message. For other errors, shows a general message.
 */
export function ensureErrorShown(error: unknown, failure?: string): void {
  if (error instanceof Error && error.name === 'ApiError')
    return failure ? hint_text(failure) : undefined
  console.error(error)
  hint_text(error instanceof Error && error.name === 'DatabaseFull' ? STORAGE_FULL_MESSAGE : '操作没有成功，请重试')
}

/**
 * Asks for confirmation, then runs `work`. If `work` fails, shows the error and asks again, unless the user has left
 * the page. Returns whether `work` has succeeded.
 */
export async function confirmAndRun(question: string, { failure, ...options }: DialogOptions & Pick<SubmitOptions, 'failure'>, work: () => Promise<unknown>): Promise<boolean> {
  const canContinue = createStillOnPageCheck()
  while (await confirm(question, options)) {
    try {
      await withLoadingMask('请稍候...', work())
      return true
    }
    catch (error) {
      ensureErrorShown(error, failure)
      if (!await canContinue())
        return false
    }
  }
  return false
}

/**
 * Creates a submit handler and `is_load`, which is true while it runs and usually for 1.5 seconds after success. Calls
 * during that time are ignored, and errors are shown. If `work` returns false because the user has cancelled, the page
 * stays open without a success message.
 */
export function useSubmit<Given extends unknown[]>(work: (...given: Given) => unknown, { success = '', failure, close = false, isRepeatable = false }: SubmitOptions = {}) {
  const page = usePage()
  const is_load = ref(false)

  /**
   * Closes the page if `close` is set, then enables the button. If another page covers this one, the button stays
   * disabled until this one can close, so that nothing is submitted twice.
   */
  async function finish() {
    if (close && await page.waitUntilOnTop())
      typeof close === 'function' ? close() : page.close()
    is_load.value = false
  }

  async function submit(...given: Given): Promise<void> {
    if (is_load.value)
      return
    is_load.value = true
    try {
      if (await work(...given) === false) {
        is_load.value = false
        return
      }
    }
    catch (error) {
      is_load.value = false
      return ensureErrorShown(error, failure)
    }
    if (success)
      hint_text(success, 'success')
    if (isRepeatable || (close && !success))
      finish()
    else
      page.after(SUCCESS_DELAY_MS, finish)
  }

  return { is_load, submit }
}
