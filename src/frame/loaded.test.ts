import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useLoaded } from './loaded'

/** A page that asks, and the answers in the hand of the test */
function open() {
  const scope = effectScope()
  const asked: { answer: (text: string) => Promise<void>, fail: () => Promise<void> }[] = []
  const settled = () => new Promise<void>(resolve => setTimeout(resolve))
  const loaded = scope.run(() => useLoaded<string>(() => new Promise((resolve, reject) => asked.push({
    answer: text => (resolve(text), settled()),
    fail: () => (reject(Object.assign(new Error('no'), { name: 'ApiError' })), settled()),
  }))))!
  return { scope, asked, loaded, seen: () => loaded.value.value ?? loaded.face.value }
}

it('shows the answer to the latest question, and keeps it when a later one gets none', async () => {
  const { asked, loaded, seen } = open()
  expect(seen()).toBe('loading')
  await asked[0].fail()
  expect(seen()).toBe('failed')
  loaded.again()
  loaded.again()
  expect(seen()).toBe('loading')
  await asked[2].answer('new')
  await asked[1].answer('old')
  expect(seen()).toBe('new')
  loaded.again()
  await asked[3].fail()
  expect(seen()).toBe('new')
})

it('drops what was asked before the question changed, and what comes after the page has gone', async () => {
  const { scope, asked, loaded, seen } = open()
  loaded.anew()
  await asked[0].answer('of before')
  expect(seen()).toBe('loading')
  await asked[1].answer('now')
  loaded.again()
  scope.stop()
  await asked[2].answer('late')
  expect(seen()).toBe('now')
})
