import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useLoaded } from './loaded'

/** A page that asks, and the answers in the hand of the test */
function open() {
  const scope = effectScope()
  const asked: { answer: (text: string) => void, fail: (error: Error) => void }[] = []
  const loaded = scope.run(() => useLoaded<string>(() => new Promise((answer, fail) => asked.push({ answer, fail }))))!
  const settled = (_: void) => new Promise(resolve => setTimeout(resolve))
  return {
    scope,
    loaded,
    answer: (at: number, text: string) => settled(asked[at].answer(text)),
    fail: (at: number) => settled(asked[at].fail(Object.assign(new Error('no'), { name: 'ApiError' }))),
    seen: () => loaded.value.value ?? loaded.face.value,
  }
}

it('shows the answer to the latest question, and keeps it when a later one gets none', async () => {
  const { answer, fail, loaded, seen } = open()
  expect(seen()).toBe('loading')
  await fail(0)
  expect(seen()).toBe('failed')
  loaded.again()
  loaded.again()
  expect(seen()).toBe('loading')
  await answer(2, 'new')
  await answer(1, 'old')
  expect(seen()).toBe('new')
  loaded.again()
  await fail(3)
  expect(seen()).toBe('new')
})

it('drops what was asked before the question changed, and what comes after the page has gone', async () => {
  const { scope, answer, loaded, seen } = open()
  loaded.anew()
  await answer(0, 'of before')
  expect(seen()).toBe('loading')
  await answer(1, 'now')
  loaded.again()
  scope.stop()
  await answer(2, 'late')
  expect(seen()).toBe('now')
})
