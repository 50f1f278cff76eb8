import { say, sentence } from './chats'
import { appOf, atRest, button, field, follow, newFriends, onPage, onTop, open, requestsTo } from './people'
import { expect, test } from './test'

const CITY = 2
const WITHOUT_WEBHOOK = 3

test('an account is found, followed, talked to, recommended and left', async ({ browser, request }) => {
  const [me, anna] = await newFriends(request, '林夏', '安娜')
  const page = await appOf(browser, me, '/#/pages/officialAccount/list')
  await expect(onTop(page).getByText('您还没有关注公众号哦~')).toBeVisible()
  await follow(button(page, '查找公众号'))
  await field(page, '试试输入Mivora').fill('漫游')
  await button(page, '搜索').click()
  await follow(onTop(page).getByRole('button', { name: /城市漫游/ }))
  await button(page, '关注').click()
  await follow(button(page, '进入公众号'))

  const rows = onTop(page).getByRole('article')
  await expect(rows).toHaveText([/你好，周末想去哪里走走？/])
  await button(page, '本周路线').click()
  await expect(rows.last()).toContainText('沿着河走到日落')
  await button(page, '出门前').click()
  await button(page, '带什么').click()
  await expect(rows.last()).toContainText('一双舒服的鞋')

  // What opens under a resting finger stays when it is lifted.
  const { x, y } = (await rows.last().locator('[data-said]').boundingBox())!
  const finger = await page.context().newCDPSession(page)
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 20, y: y + 20 }] })
  await expect(page.getByRole('dialog')).toBeVisible()
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await atRest(page)
  await page.getByRole('dialog').getByRole('button', { name: '取消' }).click()

  await button(page, '键盘').click()
  await say(page, '有没有短一点的')
  await expect(rows.last()).toContainText('城市漫游收到了：“有没有短一点的”')
  await expect(sentence(page)).toHaveText('')

  await follow(button(page, '公众号资料'))
  await onTop(page).getByRole('switch', { name: '消息免打扰' }).click()
  await expect(onTop(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await follow(button(page, '推荐给好友'))
  await follow(button(page, '选择联系人'))
  await onTop(page).getByRole('checkbox', { name: '安娜' }).click()
  await onTop(page).getByRole('button', { name: /^确定/ }).click()
  await onPage(page, 'pages/officialAccount/about')
  const [sent] = await requestsTo(request, '/message/forward')
  expect(sent.body.receiver).toMatchObject([{ action: '0', id: anna.user.id }])

  await button(page, '取消关注').click()
  await page.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expect(button(page, '关注')).toBeVisible()
  await button(page, '关注').click()
  await expect(onTop(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
})

test('without a webhook the words stay, and the page says why nobody answers', async ({ browser, request }) => {
  const [me] = await newFriends(request, '林夏')
  const page = await appOf(browser, me)
  await open(page, `/pages/officialAccount/about?id=${WITHOUT_WEBHOOK}`)
  await button(page, '关注').click()
  await follow(button(page, '进入公众号'))
  await say(page, '水管坏了')
  await expect(page.getByText('请先配置公众号服务')).toBeVisible()
  await expect(onTop(page).getByRole('article').last()).toContainText('水管坏了')
  expect(await requestsTo(request, `/micro/answer/${CITY}`)).toEqual([])
})
