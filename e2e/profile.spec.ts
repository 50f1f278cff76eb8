import type { Page } from '@playwright/test'
import type { Person } from './people'
import { button, createFriends, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const profileAddress = ({ user }: Pick<Person, 'user'>, query = '') => `/#/pages/member/user_info?uid=${user.id}${query}`
const counterButton = (page: Page, name: string) => topPage(page).getByRole('button', { name })

/** Pulls the page down, which reloads it. */
async function pullDown(page: Page) {
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y = 0) => finger.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 200, y }] : [] })
  await touch('touchStart', 200)
  for (let y = 200; y <= 420; y += 20)
    await touch('touchMove', y)
  await touch('touchEnd')
}

test('following updates both profiles, and only after the server has agreed', async ({ browser, request }) => {
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const hers = await openApp(browser, anna, profileAddress(bo))
  await devRequest(request, 'fault', { path: '/userAnchorRelation', mode: 'refuse', message: '操作过于频繁' })
  await button(hers, '关注').click()
  await expectHint(hers, '操作过于频繁')
  await button(hers, '关注').click()
  await expect(button(hers, '已关注')).toBeVisible()
  await expect(counterButton(hers, '1粉丝')).toBeVisible()

  const his = await openApp(browser, bo, profileAddress(anna))
  await button(his, '回关').click()
  await expect(button(his, '互相关注')).toBeVisible()
  await pullDown(hers)
  await expect(button(hers, '互相关注')).toBeVisible()
  await hers.goto('/#/pages/index/center')
  for (const name of ['互关', '关注', '粉丝'])
    await expect(counterButton(hers, `1 ${name}`)).toBeVisible()
})

test('the profile lists the person\'s posts, likes and favourites', async ({ browser, request }) => {
  const seeded = (userId: number): Promise<Person> => devRequest(request, 'signIn', { userId })
  const page = await openApp(browser, await seeded(1), profileAddress(await seeded(2)))
  const posts = topPage(page).getByRole('list').last().getByRole('listitem')
  for (const [name, path] of [['动态', 'otherUserList'], ['喜欢', 'giveLikeDynamic'], ['收藏', 'collectDynamic']]) {
    await topPage(page).getByRole('tab', { name }).click()
    const { totalElements, content } = await requestAs(request, await seeded(3), 'GET', `/momentNew/${path}?fid=2&currentPage=1`)
    expect(totalElements).toBeGreaterThan(0)
    await expect(posts).toHaveCount(totalElements)
    await expect(posts.first().getByRole('button')).toHaveAccessibleName(content[0].text)
  }
})

test('whether and how a friend request can be sent depends on where the profile was opened', async ({ browser, request }) => {
  const [anna, shy, open] = [await createPerson(request, '安娜'), await createPerson(request, '害羞的人'), await createPerson(request, '博文')]
  await requestAs(request, shy, 'GET', '/friend/setGroupAdd')
  const page = await openApp(browser, anna)
  const ways: [Person, string, string | undefined][] = [
    [open, '', '去添加'],
    [open, '&type=people_nearby&distance=0.3', '打招呼'],
    [open, '&type=nearby&distance=1.2', '去添加'],
    [open, '&type=group_chat&groupId=1', '去添加'],
    [shy, '&type=group_chat&groupId=1', undefined],
    [shy, '&type=group_chat&groupId=1&is_manage=1', '去添加'],
    [open, '&type=see', undefined],
    [open, '&type=dynamics', undefined],
    [open, '&type=live', undefined],
    [anna, '', undefined],
  ]
  for (const [person, query, way] of ways) {
    await page.goto(profileAddress(person, query))
    await expect(topPage(page).getByText('直播预告')).toBeVisible()
    await expect(topPage(page).getByRole('button', { name: /^(?:去添加|打招呼)$/ }), query).toHaveText(way ? [way] : [])
    await page.goto('about:blank')
  }
  await page.goto(profileAddress(open, '&type=people_nearby&distance=0.3'))
  await expect(topPage(page).getByText('300米以内')).toBeVisible()
})

test('a remark appears beside the name, in the chats and the contacts, and can be removed', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  await requestAs(request, bo, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  const page = await openApp(browser, anna)
  // The page with the chats stays open under the profile.
  const chats = page.locator('[data-page="pages/index/index"]')
  await expect(chats).toContainText('博文')
  await openPage(page, `/pages/member/user_info?uid=${bo.user.id}`)
  await tapAndPause(button(page, '设置备注'))
  const remark = fieldByPlaceholder(page, '请输入备注')
  await expect(remark).toHaveValue('博文')
  await remark.fill('健身房的&博文')
  await devRequest(request, 'fault', { path: '/friend/alias', mode: 'refuse', message: '请稍后再试' })
  await button(page, '确认').click()
  await expectHint(page, '请稍后再试')
  await button(page, '确认').click()
  await expectHint(page, '保存成功')
  await expectPage(page, 'pages/member/user_info')
  await expect(topPage(page).getByRole('heading', { name: '健身房的&博文(博文)' })).toBeVisible()
  await expect(chats).toContainText('健身房的&博文')

  await tapAndPause(button(page, '设置备注'))
  await remark.fill('')
  await button(page, '确认').click()
  await expect(topPage(page).getByRole('heading', { name: '博文', exact: true })).toBeVisible()
  await expect(chats).not.toContainText('健身房')
})
