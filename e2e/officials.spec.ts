/*
 * Takes a user through the life of an official account: finding it, following it, using its menu,
 * writing to it, recommending it to a friend, leaving it and following it again. The first test
 * does this on a single page, where each step builds on the one before and `rows.last()` is looked
 * up afresh to find the newest message. The second test writes to an account that has nobody to
 * answer.
 */
import { messageField, sendMessage } from './chats'
import { button, createFriends, expectPage, fieldByPlaceholder, openApp, openPage, receivedRequests, tapAndPause, topPage, waitForAnimations } from './people'
import { expect, test } from './test'

const CITY = 2
/**
 * Goes into the address of the account's page, so the server must hold an account with this id
 * that has no webhook.
 */
const ACCOUNT_WITHOUT_WEBHOOK = 3

test('an official account is found, followed, messaged, shared and unfollowed', async ({ browser, request }) => {
  const [me, anna] = await createFriends(request, '林夏', '安娜')
  const page = await openApp(browser, me, '/#/pages/officialAccount/list')
  await expect(topPage(page).getByText('您还没有关注公众号哦~')).toBeVisible()
  await tapAndPause(button(page, '查找公众号'))
  await fieldByPlaceholder(page, '试试输入Mivora').fill('漫游')
  await button(page, '搜索').click()
  await tapAndPause(topPage(page).getByRole('button', { name: /城市漫游/ }))
  await button(page, '关注').click()
  await tapAndPause(button(page, '进入公众号'))

  const rows = topPage(page).getByRole('article')
  // A list with one pattern demands exactly one message, so the welcome must have arrived and must
  // not appear twice.
  await expect(rows).toHaveText([/你好，周末想去哪里走走？/])
  await button(page, '本周路线').click()
  await expect(rows.last()).toContainText('沿着河走到日落')
  await button(page, '出门前').click()
  await button(page, '带什么').click()
  await expect(rows.last()).toContainText('一双舒服的鞋')

  // The menu opened by a long press stays open when the finger is lifted.
  const { x, y } = (await rows.last().locator('[data-bubble]').boundingBox())!
  // Playwright's own tap presses and lifts in one go. A long press needs the two apart, which the
  // Chrome DevTools protocol allows; it ties this test to Chromium. The touch lands 20 pixels
  // inside the bubble.
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 20, y: y + 20 }] })
  await expect(page.getByRole('dialog')).toBeVisible()
  // No touch points remain once the finger is lifted. If lifting it closed the menu, the tap on 取消
  // below would find no button.
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await waitForAnimations(page)
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()

  await button(page, '键盘').click()
  await sendMessage(page, '有没有短一点的')
  // The reply quotes the text that was sent, so the last row shows that the message reached the
  // account and that an answer came back.
  await expect(rows.last()).toContainText('城市漫游收到了：“有没有短一点的”')
  await expect(messageField(page)).toHaveText('')

  await tapAndPause(button(page, '公众号资料'))
  // Set here and checked again at the end, after unfollowing and following: the choice has to
  // outlast both.
  await topPage(page).getByRole('switch', { name: '消息免打扰' }).click()
  await expect(topPage(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await tapAndPause(button(page, '推荐给好友'))
  await tapAndPause(button(page, '选择联系人'))
  await topPage(page).getByRole('checkbox', { name: '安娜' }).click()
  await topPage(page).getByRole('button', { name: /^确定/ }).click()
  await expectPage(page, 'pages/officialAccount/about')
  const [sent] = await receivedRequests(request, '/message/forward')
  // `toMatchObject` tolerates further fields but not further entries, so the account was
  // recommended to Anna and to nobody else.
  expect(sent.body.receiver).toMatchObject([{ action: '0', id: anna.user.id }])

  await button(page, '取消关注').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  // Waits until the button is back, which shows that leaving the account is finished before it is
  // followed again.
  await expect(button(page, '关注')).toBeVisible()
  await button(page, '关注').click()
  await expect(topPage(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
})

test('messages to an account without a webhook are kept, and the page explains why there is no reply', async ({ browser, request }) => {
  const [me] = await createFriends(request, '林夏')
  const page = await openApp(browser, me)
  await openPage(page, `/pages/officialAccount/about?id=${ACCOUNT_WITHOUT_WEBHOOK}`)
  await button(page, '关注').click()
  await tapAndPause(button(page, '进入公众号'))
  await sendMessage(page, '水管坏了')
  await expect(page.getByText('请先配置公众号服务')).toBeVisible()
  // The explanation must not cost the user her message: it stays in the chat as the last row.
  await expect(topPage(page).getByRole('article').last()).toContainText('水管坏了')
  expect(await receivedRequests(request, `/micro/answer/${CITY}`)).toEqual([])
})
