import type { Person } from './people'
import { DAY_MS } from '../src/common/time/time'
import { chatAddress, chatWindow } from './chats'
import { button, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, requestAs, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const formatDayFromNow = (days: number) => new Date(Date.now() + days * DAY_MS + 8 * 3600_000).toISOString().slice(0, 19).replace('T', ' ')

test('a broadcast is announced, gets reminders, is shared, rescheduled and cancelled, and the phone\'s calendar follows', async ({ browser, request }) => {
  const [anna, bo] = await Promise.all([1, 3].map(userId => devRequest<Person>(request, 'signIn', { userId })))
  await requestAs(request, anna, 'POST', '/imRoomForeshow/addOrUpdateForeshow', { openRoomTime: formatDayFromNow(1), expirationTime: formatDayFromNow(9), repeatTime: '1,5', foreshowContent: '一起做晚饭' })

  const his = await openApp(browser, bo, `/#/pages/live/live_broadcast_preview?uid=${anna.user.id}`)
  await expect(topPage(his).getByText('每周 一五')).toBeVisible()
  const kept = his.waitForEvent('download')
  await button(his, '预约直播').click()
  expect((await kept).suggestedFilename()).toContain('开播提醒')
  await expect(button(his, '已预约')).toBeVisible()

  const hers = await openApp(browser, anna, '/#/pages/live/my_preview_popup')
  await expect(topPage(hers).getByText('1个人已预约')).toBeVisible()
  await tapAndPause(button(hers, '分享'))
  await topPage(hers).getByText(bo.user.name).first().click()
  await topPage(hers).getByRole('button', { name: /确定|发送/ }).click()
  await expectHint(hers, '转发成功')
  await openPage(his, chatAddress(anna).replace('/#', ''))
  await tapAndPause(chatWindow(his).getByRole('button', { name: /直播预告.*一起做晚饭/ }))
  await expectPage(his, 'pages/live/live_broadcast_preview')

  await test.step('at most three announcements', async () => {
    for (const day of [2, 3])
      await requestAs(request, anna, 'POST', '/imRoomForeshow/addOrUpdateForeshow', { openRoomTime: formatDayFromNow(day), expirationTime: formatDayFromNow(day + 1), repeatTime: '0', foreshowContent: '' })
    await openPage(hers, '/pages/live/my_preview_popup')
    await expect(button(hers, '创建预告')).toBeDisabled()
  })
  await tapAndPause(topPage(hers).getByRole('button', { name: '编辑预告' }).first())
  await button(hers, '删除预告').click()
  await hers.getByRole('alertdialog').getByRole('button', { name: '确定' }).click()
  await expectHint(hers, '预告删除成功')
  await openPage(his, `/pages/live/live_broadcast_preview?uid=${anna.user.id}`)
  await expect(topPage(his).getByRole('listitem')).toHaveCount(2)
})

test('gifts become points that the anchor can withdraw once', async ({ browser, request }) => {
  const anna = await devRequest<Person>(request, 'signIn', { userId: 1 })
  await devRequest(request, 'liveIncome', { userId: 1, diamonds: 625 })
  const page = await openApp(browser, anna, '/#/pages/live_center/index')
  await expect(topPage(page).getByText('12.5')).toBeVisible()
  await tapAndPause(button(page, '去提取'))
  await button(page, '全部提取').click()
  await expect(button(page, '提取数量')).toHaveText('12')
  await devRequest(request, 'fault', { path: '/imUserAccount/imGfWithdraw', mode: 'lose' })
  for (const result of ['网络连接失败，请稍后重试', '提取成功']) {
    await button(page, '提现').click()
    for (const digit of '123456')
      await page.getByRole('button', { name: digit, exact: true }).last().click()
    await expectHint(page, result)
  }
  await expectPage(page, 'pages/live_center/index')
  await expect(topPage(page).getByText('0.5')).toBeVisible()
})

test('live rooms are found by category and keyword, thirty per page', async ({ browser, request }) => {
  const page = await openApp(browser, await devRequest<Person>(request, 'signIn', { userId: 1 }), '/#/pages/live/live_list')
  // Checks the last match: the list of the previous category, still moving out of view, may contain the room, too.
  for (const [category, title] of [['密码', '暂时无人直播'], ['语音', '晚安电台'], ['同城', '陪你看一会儿海'], ['日常', '花田直播']]) {
    await topPage(page).getByRole('tab', { name: category }).click()
    await expect(topPage(page).getByText(title).last()).toBeVisible()
  }
  await devRequest(request, 'liveRooms', { count: 45, title: '露营' })
  // Each category keeps its scroll position.
  const scrollTop = () => topPage(page).locator('.hall').evaluate(hall => hall.closest('[data-scroller]')!.scrollTop)
  const [all, voice] = ['全部', '语音'].map(name => topPage(page).getByRole('tab', { name }))
  await all.click()
  await expect(topPage(page).getByText('露营').last()).toBeVisible()
  await topPage(page).locator('.hall').evaluate(hall => hall.closest('[data-scroller]')!.scrollTop = 500)
  await voice.click()
  await expect(topPage(page).getByText('晚安电台').last()).toBeVisible()
  await all.click()
  await expect.poll(scrollTop).toBe(500)
  await openPage(page, '/pages/live/search')
  await fieldByPlaceholder(page, '输入关键字搜索').fill('露营')
  await fieldByPlaceholder(page, '输入关键字搜索').press('Enter')
  const rows = topPage(page).getByRole('listitem')
  await expect(rows).toHaveCount(30)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(rows).toHaveCount(45)
  await rows.last().scrollIntoViewIfNeeded()
  await expect(topPage(page).getByText('已经划到底部啦~')).toBeVisible()
})
