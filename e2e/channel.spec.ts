import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import { hashWithSalt } from '@/common/account/hashPassword'
import { chatAddress, chatWindow } from './chats'
import { createPerson, openApp, receivedRequests, requestAs, simulatePhoneEvent, tabButton, tapAndPause } from './people'
import { expect, test } from './test'

const GAP_MS = 4000

const chatInList = (page: Page, name: string) => page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem').filter({ hasText: name })
const messages = (page: Page) => chatWindow(page).getByRole('article')

const sendMessage = (request: APIRequestContext, from: Person, to: Person, content: string) =>
  requestAs(request, from, 'POST', '/message', { uid: to.user.id, content, format: 0 })

const createGroup = (request: APIRequestContext, owner: Person, name: string, ...others: Person[]) =>
  requestAs(request, owner, 'POST', '/group', { name, idList: others.map(({ user }) => user.id) })

/** Signs a person in on a computer, in addition to the phone. */
async function signInOnComputer(request: APIRequestContext, { user }: Person): Promise<{ token: string }> {
  const account = `?account=${encodeURIComponent(user.telephone)}`
  const { data: salt } = await (await request.get(`/user/salt${account}`)).json()
  const reply = await request.post('/user/login', {
    headers: { 'x-app-type': '1' },
    data: { telephone: user.telephone, password: await hashWithSalt('abcd1234', salt), cid: 'computer' },
  })
  return reply.json()
}

test('messages sent while the app was closed are loaded and counted on opening', async ({ browser, request }) => {
  const friend = await createPerson(request, '小白')
  const me = await createPerson(request, '阿青', [friend.user.id])
  const group = await createGroup(request, me, '读书会', friend)
  const page = await openApp(browser, me)
  await page.close()
  for (const text of ['在吗', '有空吗', '看一下'])
    await sendMessage(request, friend, me, text)
  for (const text of ['一', '二', '三', '四'])
    await requestAs(request, friend, 'POST', '/message/group', { groupId: group, content: text, format: 0, title: '{"name":"小白"}' })

  const confirmations = async () => (await receivedRequests(request, '/message/receive')).map(({ path }) => path)
  const earlier = (await confirmations()).length
  const again = await page.context().newPage()
  await again.goto('/')
  await expect(tabButton(again, '聊天')).toContainText('7')
  await expect(chatInList(again, '读书会')).toContainText('四')
  await expect.poll(async () => (await confirmations()).slice(earlier)).toEqual(['/message/receive/all'])

  // A friend's first message may arrive before the notice of the friendship.
  const newcomer = await createPerson(request, '新朋友', [me.user.id])
  await sendMessage(request, newcomer, me, '你好')
  await expect(chatInList(again, '新朋友')).toContainText('你好')
})

test('group changes by the owner reach all members, and read messages are synchronised with the computer', async ({ browser, request }) => {
  const owner = await createPerson(request, '群主')
  const member = await createPerson(request, '成员', [owner.user.id])
  const group = await createGroup(request, owner, '读书会', member)
  const [mine, theirs] = await Promise.all([openApp(browser, owner), openApp(browser, member)])
  await expect(chatInList(theirs, '读书会')).toBeVisible()

  await requestAs(request, owner, 'PATCH', `/group/${group}/name?name=${encodeURIComponent('爬山队')}`)
  await expect(chatInList(theirs, '爬山队')).toContainText('群主将群名称修改为爬山队')
  await expect(tabButton(theirs, '聊天')).toContainText('2')
  await requestAs(request, owner, 'POST', '/group/member/delete', { groupId: group, idList: [member.user.id] })
  await expect(chatInList(theirs, '爬山队')).toContainText('群主将您移出群聊')
  await tapAndPause(chatInList(theirs, '爬山队'))
  await expect(theirs.getByText('您已不在本群')).toBeVisible()
  await expect(theirs.getByRole('textbox')).toHaveCount(0)

  const computer = await signInOnComputer(request, owner)
  await requestAs(request, computer, 'POST', '/message', { uid: member.user.id, content: '在电脑上写的', format: 0 })
  await expect(chatInList(mine, '成员')).toContainText('您：在电脑上写的')
  await expect(tabButton(mine, '聊天')).not.toContainText(/\d/)
})

test('after a network failure, missed messages appear together and in order', async ({ browser, request }) => {
  const friend = await createPerson(request, '小白')
  const me = await createPerson(request, '阿青', [friend.user.id])
  const page = await openApp(browser, me, chatAddress(friend))
  await sendMessage(request, friend, me, '第1句')
  await expect(messages(page)).toHaveCount(1)

  await page.context().setOffline(true)
  for (let count = 2; count <= 6; count++)
    await sendMessage(request, friend, me, `第${count}句`)
  await page.waitForTimeout(GAP_MS)
  await expect(messages(page)).toHaveCount(1)
  await page.context().setOffline(false)
  await expect(messages(page)).toHaveText([1, 2, 3, 4, 5, 6].map(count => new RegExp(`第${count}句`)), { timeout: 2000 })
})

test('messages in an open chat count as unread while the app is in the background', async ({ browser, request }) => {
  const friend = await createPerson(request, '小白')
  const me = await createPerson(request, '阿青', [friend.user.id])
  const page = await openApp(browser, me, chatAddress(friend))
  await expect(page.getByRole('textbox')).toBeVisible()
  await simulatePhoneEvent(page, 'hide')
  await sendMessage(request, friend, me, '睡了？')
  await expect(messages(page)).toHaveCount(1)

  // The system closes apps in the background.
  const again = await page.context().newPage()
  await page.close()
  await again.goto('/')
  await expect(chatInList(again, '小白')).toContainText('[1条]小白：睡了？')
})
