import type { Page } from '@playwright/test'
import type { Person } from './people'
import { appOf, ask, button, dev, field, follow, hint, newFriends, newPerson, onPage, onTop, open } from './people'
import { expect, test } from './test'

const profileOf = ({ user }: Pick<Person, 'user'>, query = '') => `/#/pages/member/user_info?uid=${user.id}${query}`
const counted = (page: Page, name: string) => onTop(page).getByRole('button', { name })

/** A finger drawn down from the top of the page */
async function pullDown(page: Page) {
  const finger = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y = 0) => finger.send('Input.dispatchTouchEvent', { type, touchPoints: y ? [{ x: 200, y }] : [] })
  await touch('touchStart', 200)
  for (let y = 200; y <= 420; y += 20)
    await touch('touchMove', y)
  await touch('touchEnd')
}

test('following shows on both sides, and not without the server\'s yes', async ({ browser, request }) => {
  const [anna, bo] = [await newPerson(request, '安娜'), await newPerson(request, '博文')]
  const hers = await appOf(browser, anna, profileOf(bo))
  await dev(request, 'fault', { path: '/userAnchorRelation', mode: 'refuse', message: '操作过于频繁' })
  await button(hers, '关注').click()
  await hint(hers, '操作过于频繁')
  await button(hers, '关注').click()
  await expect(button(hers, '已关注')).toBeVisible()
  await expect(counted(hers, '1粉丝')).toBeVisible()

  const his = await appOf(browser, bo, profileOf(anna))
  await button(his, '回关').click()
  await expect(button(his, '互相关注')).toBeVisible()
  await pullDown(hers)
  await expect(button(hers, '互相关注')).toBeVisible()
  await hers.goto('/#/pages/index/center')
  for (const name of ['互关', '关注', '粉丝'])
    await expect(counted(hers, `1 ${name}`)).toBeVisible()
})

test('the three lists hold what that person posted, likes and collected', async ({ browser, request }) => {
  const seeded = (userId: number): Promise<Person> => dev(request, 'signIn', { userId })
  const page = await appOf(browser, await seeded(1), profileOf(await seeded(2)))
  const posts = onTop(page).getByRole('list').last().getByRole('listitem')
  for (const [name, path] of [['动态', 'otherUserList'], ['喜欢', 'giveLikeDynamic'], ['收藏', 'collectDynamic']]) {
    await onTop(page).getByRole('tab', { name }).click()
    const { totalElements, content } = await ask(request, await seeded(3), 'GET', `/momentNew/${path}?fid=2&currentPage=1`)
    expect(totalElements).toBeGreaterThan(0)
    await expect(posts).toHaveCount(totalElements)
    await expect(posts.first().getByRole('button')).toHaveAccessibleName(content[0].text)
  }
})

test('whether and how somebody can be asked to be a friend depends on where the profile was opened', async ({ browser, request }) => {
  const [anna, shy, open] = [await newPerson(request, '安娜'), await newPerson(request, '害羞的人'), await newPerson(request, '博文')]
  await ask(request, shy, 'GET', '/friend/setGroupAdd')
  const page = await appOf(browser, anna)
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
    await page.goto(profileOf(person, query))
    await expect(onTop(page).getByText('直播预告')).toBeVisible()
    await expect(onTop(page).getByRole('button', { name: /^(?:去添加|打招呼)$/ }), query).toHaveText(way ? [way] : [])
    await page.goto('about:blank')
  }
  await page.goto(profileOf(open, '&type=people_nearby&distance=0.3'))
  await expect(onTop(page).getByText('300米以内')).toBeVisible()
})

test('a remark stands beside the name, in the chats and the address book, and can be taken away', async ({ browser, request }) => {
  const [anna, bo] = await newFriends(request, '安娜', '博文')
  await ask(request, bo, 'POST', '/message', { uid: anna.user.id, content: '在吗', format: 0 })
  const page = await appOf(browser, anna)
  // It stands below the profile.
  const chats = page.locator('[data-page="pages/index/index"]')
  await expect(chats).toContainText('博文')
  await open(page, `/pages/member/user_info?uid=${bo.user.id}`)
  await follow(button(page, '设置备注'))
  const remark = field(page, '请输入备注')
  await expect(remark).toHaveValue('博文')
  await remark.fill('健身房的&博文')
  await dev(request, 'fault', { path: '/friend/alias', mode: 'refuse', message: '请稍后再试' })
  await button(page, '确认').click()
  await hint(page, '请稍后再试')
  await button(page, '确认').click()
  await hint(page, '保存成功')
  await onPage(page, 'pages/member/user_info')
  await expect(onTop(page).getByRole('heading', { name: '健身房的&博文(博文)' })).toBeVisible()
  await expect(chats).toContainText('健身房的&博文')

  await follow(button(page, '设置备注'))
  await remark.fill('')
  await button(page, '确认').click()
  await expect(onTop(page).getByRole('heading', { name: '博文', exact: true })).toBeVisible()
  await expect(chats).not.toContainText('健身房')
})
