import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import { chat, chatWith } from './chats'
import { appOf, ask, button, dev, follow, hint, onPage, onTop, open } from './people'
import { expect, test } from './test'

/** They have Quorvel accounts, and know each other. */
const founder = (request: APIRequestContext, userId: number) => dev<Person>(request, 'signIn', { userId })

async function spin(page: Page, prize: string, request: APIRequestContext) {
  await dev(request, 'prize', { value: prize })
  await onTop(page).getByRole('button', { name: /抽奖，还剩/ }).click()
  await follow(button(page, '点击开红包'))
}
const wheelOf = (page: Page, person: Person) => open(page, `/pages/turntable/index?userId=${person.user.id}`)

test('the wheel goes from points over ingots to the five beasts, and pays out a day later, once', async ({ browser, request }) => {
  const anna = await founder(request, 1)
  const page = await appOf(browser, anna)
  await wheelOf(page, anna)
  await onPage(page, 'pages/turntable/cash_table')

  await test.step('a lost answer costs no draw', async () => {
    await dev(request, 'prize', { value: '11' })
    await dev(request, 'fault', { path: '/wheelDraw/prizeDraw', mode: 'lose' })
    const draw = onTop(page).getByRole('button', { name: /抽奖，还剩/ })
    await draw.click()
    await hint(page, '网络连接失败，请稍后重试')
    await draw.click()
    await hint(page, '刚才的抽奖已经成功：抽中11工分')
    await expect(onTop(page).getByText('待获得工分').locator('xpath=..')).toContainText('39')
    await spin(page, '1', request)
    await expect(onTop(page).getByText('X1', { exact: true })).toBeVisible()
    // The back key takes it as the close picture does.
    await page.goBack()
    await expect(onTop(page).getByText('待获得工分').locator('xpath=..')).toContainText('38')
  })

  await test.step('nobody is held by a prize when the line breaks', async () => {
    await spin(page, '1', request)
    await page.context().setOffline(true)
    await button(page, '开心收下').click()
    await onPage(page, 'pages/turntable/cash_table')
    await page.context().setOffline(false)
  })

  await spin(page, '37', request)
  await follow(button(page, '开心收下'))
  await expect(page.getByText('恭喜您！即将成功')).toBeVisible()
  await expect(onTop(page).getByText('已获得元宝')).toBeVisible()

  // Four of the beasts are there already.
  await dev(request, 'wheel', { userId: anna.user.id, score: 50, ingots: 20, cards: [1, 2, 1, 1, 0] })
  await open(page, '/pages/index/moments')
  await wheelOf(page, anna)
  await expect(onTop(page).getByText('张神兽卡')).toBeVisible()
  await spin(page, '饕餮卡', request)
  await expect(onTop(page).getByText('成功抽取饕餮卡')).toBeVisible()
  await follow(button(page, '开心收下'))
  await expect(onTop(page).getByText('成功获取工分')).toBeVisible()
  await follow(button(page, '开心收下'))
  await onPage(page, 'pages/turntable/success_share')
  await button(page, '返回').click()
  await expect(onTop(page).getByText('已领取')).toBeVisible()

  const points = async () => Number((await ask(request, anna, 'POST', '/kvt/getVipUserInfo')).data.convertNum)
  const before = await points()
  await dev(request, 'clock', { ms: 25 * 3600_000 })
  await dev(request, 'clock', { ms: 1000 })
  expect(await points()).toBe(before + 50)
})

test('a friend who is asked in a chat helps once, and the wheel turns once more', async ({ browser, request }) => {
  const [anna, bo] = [await founder(request, 1), await founder(request, 3)]
  const hers = await appOf(browser, anna)
  await wheelOf(hers, anna)
  await button(hers, '获取次数').click()
  await follow(onTop(hers).getByRole('button', { name: '分享' }).first())
  await onPage(hers, 'pages/share/turntable')
  await follow(button(hers, '转发'))
  await onTop(hers).getByText(bo.user.name).first().click()
  await onTop(hers).getByRole('button', { name: /确定|发送/ }).click()
  await hint(hers, '转发成功')

  const his = await appOf(browser, bo, chatWith(anna))
  await follow(chat(his).getByRole('button', { name: /工分大转盘/ }))
  await expect(onTop(his).getByText('助力成功')).toBeVisible()
  await expect(onTop(his).getByText('好友已获得奖励')).toBeVisible()
  await button(his, '我知道了').click()
  await onPage(his, 'pages/turntable/cash_table')
  await open(his, `/pages/dialog/index?action=0&id=${anna.user.id}`)
  await follow(chat(his).getByRole('button', { name: /工分大转盘/ }))
  await expect(onTop(his).getByText('您已为好友助力过了')).toBeVisible()

  await follow(button(hers, '返回'))
  await expect(onTop(hers).getByText('分享老用户(1/20)')).toBeVisible()
  await expect(onTop(hers).getByRole('button', { name: '抽奖，还剩7次', includeHidden: true })).toBeAttached()
})

test('points come for advertisements watched to their end, also when the word of it is late', async ({ browser, request }) => {
  const anna = await founder(request, 1)
  const page = await appOf(browser, anna, '/#/pages/welfare/index')
  await expect(onTop(page).getByText('今天最高领取5次')).toBeVisible()
  await button(page, '观看广告').click()
  await page.getByRole('button', { name: /秒后获得奖励/ }).click()
  // The line breaks at the end of the film, and the word of it is late.
  await dev(request, 'fault', { path: '/advertisement/watched', mode: 'drop' })
  await dev(request, 'advertisements', { delay: 1500 })
  await button(page, '观看广告').click()
  await expect(onTop(page).getByText('今天最高领取5次(已领1)')).toBeVisible()
  await dev(request, 'advertisements', { delay: 0 })

  await open(page, '/pages/index/center')
  const sign = button(page, '签到领代金券')
  await sign.click()
  await expect(onTop(page).getByText('已签到')).toHaveCount(1)
  await expect(sign).toBeDisabled()
})
