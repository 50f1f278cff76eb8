/*
 * Runs a local sign-out, `logout` and account deletion against the stores and the cache, and
 * checks what stays on the device. Each test installs a new Pinia with `trackStores` and signs in
 * by writing a token and a user straight to the store. The tests that reach the server replace
 * `fetch` and decide by its queued answers whether a request succeeds.
 */
import { createPinia, defineStore } from 'pinia'
import { expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import { getItem, setItem } from '@/store/cache'
import { trackStores } from '@/store/resetStores'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { deleteAccountAndLocalData, logout, remove_user_no } from './signOut'
import { retryTokenInvalidations } from './tokenInvalidation'
import '@/data/testAccount'

// Hoisted above the imports, so that modules which read the variable while loading already find
// it.
vi.hoisted(() => vi.stubEnv('VITE_BASE_URL', 'https://im.example.com'))
vi.stubGlobal('document', { documentElement: { style: { setProperty() {} } } })

it('resets all stores, including those of features, but keeps device settings', async () => {
  const pinia = createPinia().use(trackStores)
  createApp({}).use(pinia)
  // No app module knows this store, so only a reset that covers every store can clear it.
  const wallet = defineStore('wallet', { state: () => ({ balance: '0.00', cards: [] as string[] }) })()
  const me = { id: 7, name: '林夏', telephone: '+8613800000007' }
  useUser().SET_TOKEN('secret')
  useUser().SET_USER(me)
  useUser().replyList.push(me)
  useRoot().known_account = { username: me.name, area_code: '+86' }
  wallet.cards.push('林夏')
  wallet.balance = '林夏'
  setItem('qv_vip', { flag: true })
  setItem('clientid', 'phone of 林夏')
  setItem('blacklist', { owner: 7, value: [8] })
  setItem('page_font_size', 'page_font_size_max')
  // An ordinary sign-out must keep this mark; only deleting the account removes it, as the last
  // test shows.
  setItem('7_FILLED', true)

  await remove_user_no()
  expect(JSON.stringify(pinia.state.value)).not.toMatch(/林夏|secret/)
  expect(wallet.$state).toEqual({ balance: '0.00', cards: [] })
  expect([getItem('accessToken'), getItem('user'), getItem('qv_vip'), getItem('clientid'), getItem('blacklist')]).toEqual([undefined, undefined, undefined, undefined, undefined])
  expect(useRoot().page_font_size).toBe('page_font_size_max')
  expect(getItem('7_FILLED')).toBe(true)
})

it('signs out while offline and invalidates the token later', async () => {
  createApp({}).use(createPinia().use(trackStores))
  useUser().SET_TOKEN('left')
  useUser().SET_USER({ id: 7, name: '林夏', telephone: '' })
  const fetch = vi.fn<typeof globalThis.fetch>().mockRejectedValue(new TypeError('offline'))
  vi.stubGlobal('fetch', fetch)

  await logout()
  expect([useUser().token, getItem('accessToken'), getItem('openTokens')]).toEqual(['', undefined, ['left']])

  // An error status is an answer too, but doesn't confirm the invalidation, so the token must stay
  // in the list.
  fetch.mockResolvedValueOnce(new Response('', { status: 502 }))
  await retryTokenInvalidations()
  expect(getItem('openTokens')).toEqual(['left'])

  fetch.mockResolvedValueOnce(new Response('{"code":200}'))
  await retryTokenInvalidations()
  // The store's token is empty by now, so the header must come from the saved list.
  expect(new Headers(fetch.mock.lastCall![1]!.headers).get('access-token')).toBe('left')
  expect(getItem('openTokens')).toEqual([])
})

// Each row holds the answers to the two deletion attempts, then the expected mark and saved
// account ids. A 401 on the second attempt proves that the lost first one worked, so everything
// goes; two failures prove nothing, so everything stays.
it.each([
  ['the answer gets lost', [new TypeError('lost'), new Response('{"code":401}', { status: 401 })], [undefined, []]],
  ['there is no connection', [new TypeError('offline'), new TypeError('offline')], [true, [7]]],
])('deletes all local data of a cancelled account when %s', async (_, answers, left) => {
  createApp({}).use(createPinia().use(trackStores))
  useUser().SET_TOKEN('ending')
  useUser().SET_USER({ id: 7, name: '林夏', telephone: '' })
  setItem('7_FILLED', true)
  setItem('userAll', [{ id: 7, name: '林夏', telephone: '', token: 'ending' }])
  const fetch = vi.fn<typeof globalThis.fetch>().mockRejectedValue(new TypeError('offline'))
  answers.forEach(answer => answer instanceof Response ? fetch.mockResolvedValueOnce(answer) : fetch.mockRejectedValueOnce(answer))
  vi.stubGlobal('fetch', fetch)

  // The second row rejects here, which is expected: only what is left matters.
  await deleteAccountAndLocalData().catch(() => {})
  expect([getItem('7_FILLED'), getItem('userAll')!.map(({ id }) => id)]).toEqual(left)
})
