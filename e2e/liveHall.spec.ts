import type { Person } from './people'
import { DAY_MS } from '../src/common/time/time'
import { chat, chatWith } from './chats'
import { appOf, ask, button, dev, field, follow, hint, onPage, onTop, open } from './people'
import { expect, test } from './test'

const inDays = (days: number) => new Date(Date.now() + days * DAY_MS + 8 * 3600_000).toISOString().slice(0, 19).replace('T', ' ')

test('a broadcast is announced, waited for, shared, moved and cancelled, and the calendar follows', async ({ browser, request }) => {
  const [anna, bo] = await Promise.all([1, 3].map(userId => dev<Person>(request, 'signIn', { userId })))
  await ask(request, anna, 'POST', '/imRoomForeshow/addOrUpdateForeshow', { openRoomTime: inDays(1), expirationTime: inDays(9), repeatTime: '1,5', foreshowContent: '一起做晚饭' })

  const his = await appOf(browser, bo, `/#/pages/live/live_broadcast_preview?uid=${anna.user.id}`)
  await expect(onTop(his).getByText('每周 一五')).toBeVisible()
  const kept = his.waitForEvent('download')
  await button(his, '预约直播').click()
  expect((await kept).suggestedFilename()).toContain('开播提醒')
  await expect(button(his, '已预约')).toBeVisible()

  const hers = await appOf(browser, anna, '/#/pages/live/my_preview_popup')
  await expect(onTop(hers).getByText('1个人已预约')).toBeVisible()
  await follow(button(hers, '分享'))
  await onTop(hers).getByText(bo.user.name).first().click()
  await onTop(hers).getByRole('button', { name: /确定|发送/ }).click()
  await hint(hers, '转发成功')
  await open(his, chatWith(anna).replace('/#', ''))
  await follow(chat(his).getByRole('button', { name: /直播预告.*一起做晚饭/ }))
  await onPage(his, 'pages/live/live_broadcast_preview')

  await test.step('three at most', async () => {
    for (const day of [2, 3])
      await ask(request, anna, 'POST', '/imRoomForeshow/addOrUpdateForeshow', { openRoomTime: inDays(day), expirationTime: inDays(day + 1), repeatTime: '0', foreshowContent: '' })
    await open(hers, '/pages/live/my_preview_popup')
    await expect(button(hers, '创建预告')).toBeDisabled()
  })
  await follow(onTop(hers).getByRole('button', { name: '编辑预告' }).first())
  await button(hers, '删除预告').click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await hint(hers, '预告删除成功')
  await open(his, `/pages/live/live_broadcast_preview?uid=${anna.user.id}`)
  await expect(onTop(his).getByRole('listitem')).toHaveCount(2)
})

test('what a broadcast was given becomes points that the anchor takes out once', async ({ browser, request }) => {
  const anna = await dev<Person>(request, 'signIn', { userId: 1 })
  await dev(request, 'liveIncome', { userId: 1, diamonds: 625 })
  const page = await appOf(browser, anna, '/#/pages/live_center/index')
  await expect(onTop(page).getByText('12.5')).toBeVisible()
  await follow(button(page, '去提取'))
  await button(page, '全部提取').click()
  await expect(button(page, '提取数量')).toHaveText('12')
  await dev(request, 'fault', { path: '/imUserAccount/imGfWithdraw', mode: 'lose' })
  for (const result of ['网络连接失败，请稍后重试', '提取成功']) {
    await button(page, '提现').click()
    for (const digit of '123456')
      await page.getByRole('button', { name: digit, exact: true }).last().click()
    await hint(page, result)
  }
  await onPage(page, 'pages/live_center/index')
  await expect(onTop(page).getByText('0.5')).toBeVisible()
})

test('rooms are found by category and by word, thirty at a time', async ({ browser, request }) => {
  const page = await appOf(browser, await dev<Person>(request, 'signIn', { userId: 1 }), '/#/pages/live/live_list')
  // A list that is moving away may hold one of them, too.
  for (const [category, title] of [['密码', '暂时无人直播'], ['语音', '晚安电台'], ['同城', '陪你看一会儿海'], ['日常', '花田直播']]) {
    await onTop(page).getByRole('tab', { name: category }).click()
    await expect(onTop(page).getByText(title).last()).toBeVisible()
  }
  await dev(request, 'liveRooms', { count: 45, title: '露营' })
  // Each category keeps how far it was read.
  const scrollTop = () => onTop(page).locator('.hall').evaluate(hall => hall.closest('[data-scroller]')!.scrollTop)
  const [all, voice] = ['全部', '语音'].map(name => onTop(page).getByRole('tab', { name }))
  await all.click()
  await expect(onTop(page).getByText('露营').last()).toBeVisible()
  await onTop(page).locator('.hall').evaluate(hall => hall.closest('[data-scroller]')!.scrollTop = 500)
  await voice.click()
  await expect(onTop(page).getByText('晚安电台').last()).toBeVisible()
  await all.click()
  await expect.poll(scrollTop).toBe(500)
  await open(page, '/pages/live/search')
  await field(page, '输入关键字搜索').fill('露营')
  await field(page, '输入关键字搜索').press('Enter')
  const rows = onTop(page).getByRole('listitem')
  await expect(rows).toHaveCount(30)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(rows).toHaveCount(45)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(onTop(page).getByText('已经划到底部啦~')).toBeVisible()
})
