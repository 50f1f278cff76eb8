import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import { chatAddress, chatWindow } from './chats'
import { button, devRequest, expectHint, expectPage, openApp, openPage, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

/** Signs in a user of the test data. These users have linked Quorvel accounts and are friends. */
const signInSeeded = (request: APIRequestContext, userId: number) => devRequest<Person>(request, 'signIn', { userId })

async function spin(page: Page, prize: string, request: APIRequestContext) {
  await devRequest(request, 'prize', { value: prize })
  await topPage(page).getByRole('button', { name: /抽奖，还剩/ }).click()
  await tapAndPause(button(page, '点击开红包'))
}
const openWheelOf = (page: Page, person: Person) => openPage(page, `/pages/turntable/index?userId=${person.user.id}`)

test('the prize wheel leads from points to ingots to the five cards, and pays once, a day later', async ({ browser, request }) => {
  const anna = await signInSeeded(request, 1)
  const page = await openApp(browser, anna)
  await openWheelOf(page, anna)
  await expectPage(page, 'pages/turntable/cash_table')

  await test.step('a lost response doesn\'t use up a spin', async () => {
    await devRequest(request, 'prize', { value: '11' })
    await devRequest(request, 'fault', { path: '/wheelDraw/prizeDraw', mode: 'lose' })
    const draw = topPage(page).getByRole('button', { name: /抽奖，还剩/ })
    await draw.click()
    await expectHint(page, '网络连接失败，请稍后重试')
    await draw.click()
    await expectHint(page, '刚才的抽奖已经成功：抽中11工分')
    await expect(topPage(page).getByText('待获得工分').locator('xpath=..')).toContainText('39')
    await spin(page, '1', request)
    await expect(topPage(page).getByText('X1', { exact: true })).toBeVisible()
    // The back key accepts the prize like the close button does.
    await page.goBack()
    await expect(topPage(page).getByText('待获得工分').locator('xpath=..')).toContainText('38')
  })

  await test.step('the prize page can be closed without a connection', async () => {
    await spin(page, '1', request)
    await page.context().setOffline(true)
    await button(page, '开心收下').click()
    await expectPage(page, 'pages/turntable/cash_table')
    await page.context().setOffline(false)
  })

  await spin(page, '37', request)
  await tapAndPause(button(page, '开心收下'))
  await expect(page.getByText('恭喜您！即将成功')).toBeVisible()
  await expect(topPage(page).getByText('已获得元宝')).toBeVisible()

  // The user already has four of the five cards.
  await devRequest(request, 'wheel', { userId: anna.user.id, score: 50, ingots: 20, cards: [1, 2, 1, 1, 0] })
  await openPage(page, '/pages/index/moments')
  await openWheelOf(page, anna)
  await expect(topPage(page).getByText('张神兽卡')).toBeVisible()
  await spin(page, '饕餮卡', request)
  await expect(topPage(page).getByText('成功抽取饕餮卡')).toBeVisible()
  await tapAndPause(button(page, '开心收下'))
  await expect(topPage(page).getByText('成功获取工分')).toBeVisible()
  await tapAndPause(button(page, '开心收下'))
  await expectPage(page, 'pages/turntable/success_share')
  await button(page, '返回').click()
  await expect(topPage(page).getByText('已领取')).toBeVisible()

  const points = async () => Number((await requestAs(request, anna, 'POST', '/kvt/getVipUserInfo')).data.convertNum)
  const before = await points()
  await devRequest(request, 'clock', { ms: 25 * 3600_000 })
  await devRequest(request, 'clock', { ms: 1000 })
  expect(await points()).toBe(before + 50)
})

test('a friend invited in a chat can help once, which adds a spin', async ({ browser, request }) => {
  const [anna, bo] = [await signInSeeded(request, 1), await signInSeeded(request, 3)]
  const hers = await openApp(browser, anna)
  await openWheelOf(hers, anna)
  await button(hers, '获取次数').click()
  await tapAndPause(topPage(hers).getByRole('button', { name: '分享' }).first())
  await expectPage(hers, 'pages/share/turntable')
  await tapAndPause(button(hers, '转发'))
  await topPage(hers).getByText(bo.user.name).first().click()
  await topPage(hers).getByRole('button', { name: /确定|发送/ }).click()
  await expectHint(hers, '转发成功')

  const his = await openApp(browser, bo, chatAddress(anna))
  await tapAndPause(chatWindow(his).getByRole('button', { name: /工分大转盘/ }))
  await expect(topPage(his).getByText('助力成功')).toBeVisible()
  await expect(topPage(his).getByText('好友已获得奖励')).toBeVisible()
  await button(his, '我知道了').click()
  await expectPage(his, 'pages/turntable/cash_table')
  await openPage(his, `/pages/dialog/index?action=0&id=${anna.user.id}`)
  await tapAndPause(chatWindow(his).getByRole('button', { name: /工分大转盘/ }))
  await expect(topPage(his).getByText('您已为好友助力过了')).toBeVisible()

  await tapAndPause(button(hers, '返回'))
  await expect(topPage(hers).getByText('分享老用户(1/20)')).toBeVisible()
  await expect(topPage(hers).getByRole('button', { name: '抽奖，还剩7次', includeHidden: true })).toBeAttached()
})

test('watched advertisements earn points, even if the confirmation is late', async ({ browser, request }) => {
  const anna = await signInSeeded(request, 1)
  const page = await openApp(browser, anna, '/#/pages/welfare/index')
  await expect(topPage(page).getByText('今天最高领取5次')).toBeVisible()
  await button(page, '观看广告').click()
  await page.getByRole('button', { name: /秒后获得奖励/ }).click()
  // The connection fails at the end of the video, so the confirmation is late.
  await devRequest(request, 'fault', { path: '/advertisement/watched', mode: 'drop' })
  await devRequest(request, 'advertisements', { delay: 1500 })
  await button(page, '观看广告').click()
  await expect(topPage(page).getByText('今天最高领取5次(已领1)')).toBeVisible()
  await devRequest(request, 'advertisements', { delay: 0 })

  await openPage(page, '/pages/index/center')
  const sign = button(page, '签到领代金券')
  await sign.click()
  await expect(topPage(page).getByText('已签到')).toHaveCount(1)
  await expect(sign).toBeDisabled()
})
