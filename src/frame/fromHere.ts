import type { OpenPage } from './stack/stack'
import { watch } from 'vue'
import { locked } from './navigation'
import { pages, topPage } from './stack/stack'

/** Waits until nothing covers a page any more. False once the user has left it. */
export async function untilOnTop(page: OpenPage): Promise<boolean> {
  while (pages.includes(page)) {
    if (topPage() === page && !locked.value)
      return true
    await new Promise(resolve => watch(() => [pages.length, topPage(), locked.value], resolve, { once: true }))
  }
  return false
}

/**
 * For what opens, replaces or closes a page after a wait. Taken at the tap, before anything is awaited:
 *
 *     const isHere = fromHere()
 *     const { data } = await whileLoading('加载中...', ask())
 *     if (await isHere())
 *       jump_url('/pages/answer', { id: data.id })
 *
 * While another page covers the one that was tapped, as a call does, the answer waits. It is false when the user has
 * gone back, from the page or from the wait.
 */
export function fromHere(): () => Promise<boolean> {
  const page = topPage()!
  const { endedWaits } = page
  return async () => await untilOnTop(page) && page.endedWaits === endedWaits
}
