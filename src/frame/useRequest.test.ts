/*
 * Runs `useRequest` in an effect scope of its own, without a component, and keeps the callbacks of
 * each request, so that the tests can answer in any order.
 */
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useRequest } from './useRequest'

/** Opens a page with requests whose responses the test controls. */
function open() {
  const scope = effectScope()
  const asked: { answer: (text: string) => void, fail: (error: Error) => void }[] = []
  const loaded = scope.run(() => useRequest<string>(() => new Promise((answer, fail) => asked.push({ answer, fail }))))!
  // The argument settles the request first; the timeout then lets the promise callbacks finish.
  const settled = (_: void) => new Promise(resolve => setTimeout(resolve))
  return {
    scope,
    loaded,
    answer: (at: number, text: string) => settled(asked[at].answer(text)),
    // With this name, `ensureErrorShown` displays no message.
    fail: (at: number) => settled(asked[at].fail(Object.assign(new Error('no'), { name: 'ApiError' }))),
    seen: () => loaded.value.value ?? loaded.loadState.value,
  }
}

it('shows the latest response and keeps it if a later request fails', async () => {
  const { answer, fail, loaded, seen } = open()
  expect(seen()).toBe('loading')
  await fail(0)
  expect(seen()).toBe('failed')
  loaded.reload()
  loaded.reload()
  expect(seen()).toBe('loading')
  await answer(2, 'new')
  // Request 2 arrives after request 3 was applied, so it is dropped.
  await answer(1, 'old')
  expect(seen()).toBe('new')
  loaded.reload()
  await fail(3)
  expect(seen()).toBe('new')
})

it('ignores responses to outdated requests or after the page is closed', async () => {
  const { scope, answer, loaded, seen } = open()
  loaded.restart()
  await answer(0, 'of before')
  expect(seen()).toBe('loading')
  await answer(1, 'now')
  loaded.reload()
  // Disposing the scope raises the last applied number to infinity, so no later response counts.
  scope.stop()
  await answer(2, 'late')
  expect(seen()).toBe('now')
})
