import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import { transformPassword } from '@/common/account/password'
import { chat, chatWith } from './chats'
import { appOf, ask, follow, newPerson, panel, requestsTo, tab } from './people'
import { expect, test } from './test'

const GAP_MS = 4000

const inList = (page: Page, name: string) => page.getByRole('tabpanel', { name: '消息' }).getByRole('listitem').filter({ hasText: name })
const messages = (page: Page) => chat(page).getByRole('article')

const say = (request: APIRequestContext, from: Person, to: Person, content: string) =>
  ask(request, from, 'POST', '/message', { uid: to.user.id, content, format: 0 })

const makeGroup = (request: APIRequestContext, owner: Person, name: string, ...others: Person[]) =>
  ask(request, owner, 'POST', '/group', { name, idList: others.map(({ user }) => user.id) })

/** The same person at a computer */
async function atComputer(request: APIRequestContext, { user }: Person): Promise<{ token: string }> {
  const account = `?account=${encodeURIComponent(user.telephone)}`
  const { data: salt } = await (await request.get(`/user/salt${account}`)).json()
  const reply = await request.post('/user/login', {
    headers: { 'x-app-type': '1' },
    data: { telephone: user.telephone, password: await transformPassword('abcd1234', salt), cid: 'computer' },
  })
  return reply.json()
}

test('what was said while the app was closed is there and counted when it opens', async ({ browser, request }) => {
  const friend = await newPerson(request, '小白')
  const me = await newPerson(request, '阿青', [friend.user.id])
  const group = await makeGroup(request, me, '读书会', friend)
  const page = await appOf(browser, me)
  await page.close()
  for (const text of ['在吗', '有空吗', '看一下'])
    await say(request, friend, me, text)
  for (const text of ['一', '二', '三', '四'])
    await ask(request, friend, 'POST', '/message/group', { groupId: group, content: text, format: 0, title: '{"name":"小白"}' })

  const confirmations = async () => (await requestsTo(request, '/message/receive')).map(({ path }) => path)
  const earlier = (await confirmations()).length
  const again = await page.context().newPage()
  await again.goto('/')
  await expect(tab(again, '聊天')).toContainText('7')
  await expect(inList(again, '读书会')).toContainText('四')
  await expect.poll(async () => (await confirmations()).slice(earlier)).toEqual(['/message/receive/all'])

  // A device may hear from a friend before it hears of the friendship.
  const newcomer = await newPerson(request, '新朋友', [me.user.id])
  await say(request, newcomer, me, '你好')
  await expect(inList(again, '新朋友')).toContainText('你好')
})

test('a group tells its members what its owner does, and a computer what the phone is told', async ({ browser, request }) => {
  const owner = await newPerson(request, '群主')
  const member = await newPerson(request, '成员', [owner.user.id])
  const group = await makeGroup(request, owner, '读书会', member)
  const [mine, theirs] = await Promise.all([appOf(browser, owner), appOf(browser, member)])
  await expect(inList(theirs, '读书会')).toBeVisible()

  await ask(request, owner, 'PATCH', `/group/${group}/name?name=${encodeURIComponent('爬山队')}`)
  await expect(inList(theirs, '爬山队')).toContainText('群主将群名称修改为爬山队')
  await expect(tab(theirs, '聊天')).toContainText('2')
  await ask(request, owner, 'POST', '/group/member/delete', { groupId: group, idList: [member.user.id] })
  await expect(inList(theirs, '爬山队')).toContainText('群主将您移出群聊')
  await follow(inList(theirs, '爬山队'))
  await expect(theirs.getByText('您已不在本群')).toBeVisible()
  await expect(theirs.getByRole('textbox')).toHaveCount(0)

  const computer = await atComputer(request, owner)
  await ask(request, computer, 'POST', '/message', { uid: member.user.id, content: '在电脑上写的', format: 0 })
  await expect(inList(mine, '成员')).toContainText('您：在电脑上写的')
  await expect(tab(mine, '聊天')).not.toContainText(/\d/)
})

test('after a gap in the network everything is there at once, in its order', async ({ browser, request }) => {
  const friend = await newPerson(request, '小白')
  const me = await newPerson(request, '阿青', [friend.user.id])
  const page = await appOf(browser, me, chatWith(friend))
  await say(request, friend, me, '第1句')
  await expect(messages(page)).toHaveCount(1)

  await page.context().setOffline(true)
  for (let count = 2; count <= 6; count++)
    await say(request, friend, me, `第${count}句`)
  await page.waitForTimeout(GAP_MS)
  await expect(messages(page)).toHaveCount(1)
  await page.context().setOffline(false)
  await expect(messages(page)).toHaveText([1, 2, 3, 4, 5, 6].map(count => new RegExp(`第${count}句`)), { timeout: 2000 })
})

test('what comes to an open chat counts while nobody looks at it', async ({ browser, request }) => {
  const friend = await newPerson(request, '小白')
  const me = await newPerson(request, '阿青', [friend.user.id])
  const page = await appOf(browser, me, chatWith(friend))
  await expect(page.getByRole('textbox')).toBeVisible()
  await panel(page, 'hide')
  await say(request, friend, me, '睡了？')
  await expect(messages(page)).toHaveCount(1)

  // The system ends the app in the back.
  const again = await page.context().newPage()
  await page.close()
  await again.goto('/')
  await expect(inList(again, '小白')).toContainText('[1条]小白：睡了？')
})
