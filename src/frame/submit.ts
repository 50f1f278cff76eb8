import type { DialogOptions } from './overlays'
import { ref } from 'vue'
import { confirm, hint_text, withLoadingMask } from './overlays'
import { usePage } from './page'
import { createPageGuard } from './pageGuard'

/** Time to read the success message before the page closes */
const SUCCESS_DELAY_MS = 1500
export const STORAGE_FULL = '手机存储空间不足，请清理后重试'

export interface SubmitOptions {
  /** Shown if the work fails, instead of the reason */
  failure?: string
  /** Shown when the work is done */
  success?: string
  /** Closes the page afterwards, or runs this function. If another page covers it, waits until it is shown again. */
  close?: boolean | (() => unknown)
  /** Makes the button usable again immediately, as for a switch. */
  isRepeatable?: boolean
}

/**
 * Shows an error message, unless the error comes from a request, whose reason has been shown already. With `failure`,
 * that text is always shown.
 */
export function showFailure(error: unknown, failure?: string): void {
  if (error instanceof Error && error.name === 'ApiError')
    return failure ? hint_text(failure) : undefined
  console.error(error)
  hint_text(error instanceof Error && error.name === 'DatabaseFull' ? STORAGE_FULL : '操作没有成功，请重试')
}

/**
 * Asks for confirmation, then runs `work`. After a failure, asks again unless the user has left the page. Returns
 * whether it succeeded.
 */
export async function confirmAndRun(question: string, { failure, ...options }: DialogOptions & Pick<SubmitOptions, 'failure'>, work: () => Promise<unknown>): Promise<boolean> {
  const canContinue = createPageGuard()
  while (await confirm(question, options)) {
    try {
      await withLoadingMask('请稍候...', work())
      return true
    }
    catch (error) {
      showFailure(error, failure)
      if (!await canContinue())
        return false
    }
  }
  return false
}

/**
 * Creates a submit handler that runs once at a time and shows errors. If `work` returns false, the user has changed
 * their mind.
 */
export function useSubmit<Given extends unknown[]>(work: (...given: Given) => unknown, { success = '', failure, close = false, isRepeatable = false }: SubmitOptions = {}) {
  const page = usePage()
  const is_load = ref(false)

  /** If the page is covered, the button stays disabled until the page closes, so that nothing is submitted twice. */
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
      return showFailure(error, failure)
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
