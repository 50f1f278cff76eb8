import type { DialogOptions } from './overlays'
import { ref } from 'vue'
import { fromHere } from './fromHere'
import { confirm, hint_text, whileLoading } from './overlays'
import { usePage } from './page'

/** Time to read that it worked, before the next page comes. Pages that say nothing wait as long. */
const REST_MS = 1500
export const NO_ROOM = '手机存储空间不足，请清理后重试'

export interface SubmitOptions {
  /** Said when the work fails, in place of the reason */
  failure?: string
  /** Said when the work is done */
  success?: string
  /** Then leads back, or on by a way of the page's own; from under another page once this one shows again. */
  close?: boolean | (() => unknown)
  /** The button may be pressed again at once, as with a switch. */
  again?: boolean
}

/** Says that something went wrong, unless it is a request that failed: why it did the user has already read. `failure` is said in place of that reason. */
export function tellFailure(error: unknown, failure?: string): void {
  if (error instanceof Error && error.name === 'ApiError')
    return failure ? hint_text(failure) : undefined
  console.error(error)
  hint_text(error instanceof Error && error.name === 'DatabaseFull' ? NO_ROOM : '操作没有成功，请重试')
}

/** Does what the user agrees to. After a failure the question stands again, unless he has gone back. Answers whether it was done. */
export async function doConfirmed(question: string, { failure, ...options }: DialogOptions & Pick<SubmitOptions, 'failure'>, work: () => Promise<unknown>): Promise<boolean> {
  const isHere = fromHere()
  while (await confirm(question, options)) {
    try {
      await whileLoading('请稍候...', work())
      return true
    }
    catch (error) {
      tellFailure(error, failure)
      if (!await isHere())
        return false
    }
  }
  return false
}

/**
 * The work behind a button that sends something: one run at a time, and after a failure the button is free again at
 * once. Work that answers false wasn't done, because the user thought better of it.
 */
export function useSubmit<Given extends unknown[]>(work: (...given: Given) => unknown, { success = '', failure, close = false, again = false }: SubmitOptions = {}) {
  const page = usePage()
  const is_load = ref(false)

  /** What was sent is never sent again because a call had covered the page: the button rests until the page leads on. */
  async function finish() {
    if (close && await page.untilTop())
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
      return tellFailure(error, failure)
    }
    if (success)
      hint_text(success, 'success')
    if (again || (close && !success))
      finish()
    else
      page.after(REST_MS, finish)
  }

  return { is_load, submit }
}
