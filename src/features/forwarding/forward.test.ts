/*
 * Runs `forward` against a local server, with the test in the role of the recipient picker: it
 * takes the `Forwarding` object from the top page, fills `chosen`, calls `send` and finally closes
 * the page through `onResult`. Only Anna's app runs; the others act through plain requests. The
 * steps build on each other, since the recipients chosen and the messages already accepted carry
 * over from one `send` to the next.
 */
import type { TestServer } from '../../../server/testing'
import type { Forwarding } from './forward'
import type { Recipient } from '@/data/messages/recipients'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { formatChatKey } from '@/data/chats/chatReference'
import { Device, startLocalServerForApps } from '@/messaging/testing'

let server: TestServer
beforeAll(async () => server = await startLocalServerForApps())
afterAll(() => server.close())

async function newDevice(name: string, number: number, friends: number[] = []) {
  const { data } = await server.phone().post('/dev/user', { telephone: String(number), password: 'abcd1234', name, friends })
  return { id: data.user.id as number, phone: server.phone(data.token), device: new Device(data.user, data.token) }
}

it('sends to each recipient once despite retries, skips former contacts, and reports a complete failure', async () => {
  const bo = await newDevice('博文', 13700009001)
  const anna = await newDevice('安娜', 13700009002, [bo.id])
  const { data: group } = await anna.phone.post('/group', { name: '周末', idList: [bo.id] })
  const { data: closed } = await bo.phone.post('/group', { name: '旧群', idList: [anna.id] })

  const app = await anna.device.start()
  const { forward } = await import('./forward')
  const { isNavigationLocked } = await import('@/frame/navigation')
  const { topPage } = await import('@/frame/stack/stack')
  const { findChatsAsRecipients } = await import('@/data/messages/recipients')
  const picking = () => topPage()!.handover as Forwarding
  const hint = () => app.overlays.hint.text
  // Waits until Anna's app knows the group. Otherwise the later wait for its disappearance could
  // succeed before it was ever listed.
  await vi.waitFor(async () => expect((await findChatsAsRecipients()).map(formatChatKey)).toContain(`group ${closed}`))

  // Left pending, because `forward` only returns once the picker closes.
  const sent = forward([{ format: 0, content: '一' }, { format: 30, content: '二' }])
  const tick = (one: Pick<Recipient, 'type' | 'id' | 'name'>) => picking().chosen.set(formatChatKey(one), { alias: '', ...one })
  expect(await picking().send()).toBe(false)
  expect(hint()).toBe('请先选接收人')

  await bo.phone.request('DELETE', `/group/${closed}`)
  await vi.waitFor(async () => expect((await findChatsAsRecipients()).map(formatChatKey)).not.toContain(`group ${closed}`))
  tick({ type: 'chat', id: bo.id, name: '博文' })
  tick({ type: 'group', id: closed, name: '旧群' })
  // One ended chat stops the whole send, and only that chat is deselected. Bo stays chosen, so
  // ticking the other group is enough for the next attempt.
  expect(await picking().send()).toBe(false)
  expect(hint()).toContain('“旧群”')
  tick({ type: 'group', id: group, name: '周末' })

  // The server accepts the first message, but the response gets lost.
  const online = fetch
  // The real request still goes out, and only its response is replaced by an error. `send`
  // therefore rejects at '一', before '二' is tried, and no recipient is marked as reached.
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    await online(...request)
    throw new TypeError('answer lost')
  })
  await expect(picking().send()).rejects.toThrow()
  vi.stubGlobal('fetch', online)
  // Sends '一' again to both recipients under the same `uuid`, then '二'. The lists read below show
  // that '一' wasn't delivered twice.
  expect(await picking().send()).toBe(true)
  expect(hint()).toBe('转发成功')
  topPage()!.onResult!(true)
  expect(await sent).toBe(true)

  const said = async (phone: typeof bo.phone, path: string) => (await phone.get(path)).data.map(({ content }: { content: string }) => content)
  expect(await said(bo.phone, `/message/lookup/p2p?id=${anna.id}`)).toEqual(['二', '一'])
  expect(await said(bo.phone, `/message/lookup/group?id=${group}`)).toEqual(['二', '一'])
  // Anna's own device must hold one finished copy per text and chat: 2 texts × 2 chats = 4 rows.
  const kept = await app.db.all<{ type: string, content: string, loading: number, name: string }>(`SELECT type, content, loading, name FROM Messages WHERE content IN ('一', '二') ORDER BY timestamp`)
  expect(kept).toEqual(['一', '二'].flatMap(content => ['chat', 'group'].map(type => ({ type, content, loading: 0, name: '安娜' }))))

  const carl = await newDevice('卡尔', 13700009003, [anna.id])
  // From here on neither of them receives Anna's messages. Their chats still pass the check for
  // ended ones, so the failure only shows in the server's reply.
  for (const { phone } of [bo, carl])
    await phone.request('DELETE', `/friend/blacklist/${anna.id}`)
  // On a fast machine, the first recipient picker opened only just now: opening another would pass for a double tap.
  await vi.waitFor(() => expect(isNavigationLocked.value).toBe(false))
  const refused = forward({ format: 0, content: '三' })
  tick({ type: 'chat', id: bo.id, name: '博文' })
  tick({ type: 'chat', id: carl.id, name: '卡尔' })
  // Both of the 2 recipients are missed, and 2 < 2 is false, so nobody counts as reached.
  expect(await picking().send()).toBe(false)
  expect(hint()).toBe('“博文”、“卡尔”没有收到')
  // Closing without a result makes `forward` fall back on the outcome of the latest `send`, which
  // is false here.
  topPage()!.onResult!(undefined)
  expect(await refused).toBe(false)
  app.stopMessaging()
})
