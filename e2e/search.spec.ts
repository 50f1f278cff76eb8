/*
 * Drives the app in a browser to check two kinds of search: across contacts and chats, and within
 * one group chat. People, groups and messages are first created through server requests, and the
 * app is opened afterwards and must show them. Locators are resolved anew at each use, so one
 * built on topPage refers to whichever page is on top at that moment. The order of taps and
 * returns therefore decides what a later line checks.
 */
import type { Page } from '@playwright/test'
import { groupChatAddress } from './chats'
import { button, createFriends, createPerson, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const row = (page: Page, name: string | RegExp) => topPage(page).getByRole('button', { name })

test('the search updates with every letter, and a result opens its place in the chat', async ({ browser, request }) => {
  const [me, anna, bo] = await createFriends(request, '林夏', '安娜', '安然')
  // Together with the two friends above, this makes four contacts whose names contain 安, the count
  // expected below.
  for (const name of ['安心', '安宁'])
    await createPerson(request, name, [me.user.id])
  const say = (content: string) => requestAs(request, anna, 'POST', '/message', { uid: me.user.id, content, format: 0 })
  await say('周末去看萤火虫吗')
  // These forty later messages push the first one out of view, so it can be in the viewport at the
  // end only if the chat opens at the result.
  for (let index = 0; index < 40; index++)
    await say(`路上聊 ${index}`)
  await requestAs(request, bo, 'POST', '/message', { uid: me.user.id, content: '满山都是萤火虫 100%', format: 0 })

  const page = await openApp(browser, me)
  await expect(topPage(page).getByText('满山都是萤火虫')).toBeVisible()
  await tapAndPause(button(page, '搜索'))
  const keyword = fieldByPlaceholder(page, '输入关键字搜索')
  await expect(keyword).toBeFocused()

  await keyword.fill('安')
  const friends = topPage(page).getByRole('region', { name: '好友' })
  await expect(friends.getByRole('button')).toHaveCount(4)
  await tapAndPause(button(page, '更多好友'))
  await expect(topPage(page).getByText('找到4个用户')).toBeVisible()
  await tapAndPause(button(page, '返回'))

  await keyword.fill('萤')
  await expect(row(page, /条相关消息/)).toHaveCount(2)
  await keyword.fill('萤火虫 100%')
  await expect(row(page, /条相关消息/)).toHaveText([/安然/])
  // In an SQL LIKE pattern, _ matches any character and would find "100%". The empty result shows
  // that the keyword is taken literally.
  await keyword.fill('萤火虫 100_')
  await expect(topPage(page).getByText('暂未搜索到“萤火虫 100_”相关内容哦～')).toBeVisible()

  await keyword.fill('萤火虫')
  await row(page, /安娜.*1条相关消息/).click()
  await expect(topPage(page).locator('mark')).toHaveText('萤火虫')
  await tapAndPause(row(page, /周末去看/))
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByText('周末去看萤火虫吗')).toBeInViewport()
  await expect(topPage(page).getByText('路上聊 39')).not.toBeInViewport()
})

test('a chat can be searched by keyword, member and day, and the draft follows the user', async ({ browser, request }) => {
  const [me, anna, bo] = await createFriends(request, '林夏', '安娜', '博文')
  const groupId = await requestAs(request, me, 'POST', '/group', { name: '周末', idList: [anna.user.id, bo.user.id], state: 0 })
  const say = (content: string) => requestAs(request, anna, 'POST', '/message/group', { groupId, content, format: 0 })
  for (let index = 1; index <= 23; index++)
    await say(`第${index}顿晚饭`)
  const page = await openApp(browser, me)
  await tapAndPause(topPage(page).getByText('第23顿晚饭'))
  const field = topPage(page).getByRole('textbox', { name: '消息' })
  await field.fill('周六见')
  await openPage(page, `/pages/search/chat_content?id=${groupId}&type=1`)

  const rows = topPage(page).getByRole('article')
  await fieldByPlaceholder(page, '搜索').fill('晚饭')
  await expect(rows.first()).toContainText('第23顿晚饭')
  // The rows aren't all there at first. Each attempt scrolls to the last one and counts again,
  // until all 23 messages are listed.
  await expect(async () => {
    await rows.last().scrollIntoViewIfNeeded()
    expect(await rows.count()).toBe(23)
  }).toPass()
  await fieldByPlaceholder(page, '搜索').fill('')

  await tapAndPause(button(page, '群成员'))
  // This member has written nothing, so the filter must give an empty list, while the other
  // member's holds the newest message.
  await tapAndPause(button(page, '博文'))
  await expect(topPage(page).getByText('暂无聊天记录')).toBeVisible()
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '安娜'))
  await expect(rows.first()).toContainText('第23顿晚饭')
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '返回'))

  await tapAndPause(button(page, '日期'))
  await tapAndPause(topPage(page).getByRole('button', { name: /^\d{4}-\d\d-\d\d$/, disabled: false }))
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByText('第1顿晚饭', { exact: true })).toBeInViewport()

  // The result is a second window of the same chat.
  await expect(field).toHaveText('周六见')
  await field.fill('周六见，带上伞')
  // Three returns lead from the second window through the date page and the search page to the
  // first window, which must have taken over the edited draft.
  for (let opened = 0; opened < 3; opened++)
    await tapAndPause(button(page, '返回'))
  await expect(field).toHaveText('周六见，带上伞')
  // The draft is sent from another window without being typed again. slice(2) removes the leading
  // "/#", which openPage doesn't take.
  await openPage(page, groupChatAddress(groupId).slice(2))
  await button(page, '发送').click()
  await tapAndPause(button(page, '返回'))
  await expect(topPage(page).getByRole('article').filter({ hasText: '周六见，带上伞' })).toBeVisible()
  await expect(field).toHaveText('')
  // After a reload only stored data is left, so this shows that the sent draft was removed from
  // storage too.
  await page.reload()
  await expect(field).toHaveText('')
})
