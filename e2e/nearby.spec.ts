/*
 * Plays two people who look for each other nearby, then one person whose position can't be
 * determined. In the first test he enters the page before she does, so that her list can contain
 * him. She greets him, he reads the greeting and deletes his position, and she returns to a list
 * without him. The second test covers a position that is unavailable and then a permission that is
 * blocked.
 */
import type { Person } from './people'
import { button, createPerson, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, openPage, simulatePhoneEvent, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const HERE = { latitude: 39.9, longitude: 116.4 }

test('people nearby are found after sending a greeting, can be greeted, and the user\'s position can be deleted', async ({ browser, request }) => {
  const [anna, bo] = [await createPerson(request, '安娜'), await createPerson(request, '博文')]
  const around = async (person: Person, north = 0) => {
    const page = await openApp(browser, person)
    await page.context().grantPermissions(['geolocation'])
    // Playwright sets the position for a whole browser context. The two people can stand in
    // different places only because their pages belong to different contexts.
    await page.context().setGeolocation({ ...HERE, latitude: HERE.latitude + north })
    return page
  }
  const [hers, his] = [await around(anna), await around(bo, 0.02)]
  const introduce = async (page: typeof hers, words: string) => {
    await openPage(page, '/pages/search/addfriend')
    await tapAndPause(topPage(page).getByRole('button', { name: /附近的人/ }))
    await button(page, '查看附近的人').click()
    // The first tap is made with an empty signature and has to be refused. The second, with words
    // filled in, leads to the list.
    await expect(topPage(page).getByRole('alert')).toHaveText('填写个性签名，可以加到更多好友')
    await fieldByPlaceholder(page, '填写个性签名，可以加到更多好友').fill(words)
    await button(page, '查看附近的人').click()
    await expectPage(page, 'pages/people_nearby/index')
  }
  await introduce(his, '山里人')
  await introduce(hers, '海边人')

  const nearHer = topPage(hers).getByRole('button', { name: /^博文/ })
  // A degree of latitude is about 111 km, so his offset of 0.02 puts him about 2.2 km north of
  // her. Depending on rounding, that reads as within 2 or 3 km.
  await expect(nearHer).toContainText(/[23]公里以内/)
  await tapAndPause(nearHer)
  await tapAndPause(button(hers, '打招呼'))
  // The field comes with a greeting already in it. `fill` replaces the whole text, so he later
  // sees just her words.
  await expect(fieldByPlaceholder(hers, '向TA说句话打个招呼')).toHaveValue(/^你好呀 /)
  await fieldByPlaceholder(hers, '向TA说句话打个招呼').fill('一起爬山吗 & 喝茶')
  await button(hers, '发送').click()
  await expectHint(hers, '向TA打个招呼成功')

  // He was on the page while she wrote. He leaves and enters again, so the test makes no claim
  // that the greeting shows up on a page already open.
  await tapAndPause(button(his, '返回'))
  await tapAndPause(topPage(his).getByRole('button', { name: /附近的人/ }))
  await tapAndPause(topPage(his).getByRole('button', { name: '你收到1条新的打招呼' }))
  await expect(topPage(his).getByRole('button', { name: /^安娜/ })).toContainText('一起爬山吗 & 喝茶')
  await tapAndPause(button(his, '返回'))
  await expect(topPage(his).getByText(/新的打招呼/)).toHaveCount(0)

  await button(his, '筛选').click()
  await tapAndPause(his.getByRole('menuitem', { name: '清除位置信息并退出' }))
  await expectHint(his, '清除位置信息成功')
  await expectPage(his, 'pages/search/addfriend')
  await expectPage(hers, 'pages/member/user_info')
  await tapAndPause(button(hers, '返回'))
  // Waits for somebody else's entry first. A list that is still loading doesn't contain him
  // either, so the check for his absence could otherwise pass too early.
  await expect(topPage(hers).getByRole('button', { name: /公里以内|米以内/ }).first()).toBeVisible()
  await expect(nearHer).toHaveCount(0)
})

test('without a position, the page explains the problem and offers a solution', async ({ browser, request }) => {
  const page = await openApp(browser, await createPerson(request, '安娜'))
  // `null` makes the browser report that the position is unavailable.
  await page.context().setGeolocation(null)
  await openPage(page, '/pages/people_nearby/index')
  await expect(topPage(page).getByText('请打开定位服务')).toBeVisible()
  await expect(button(page, '筛选')).toHaveCount(0)
  await expect(button(page, '一键开启')).toBeVisible()
  expect(await devRequest(request, 'requests?path=/near')).toEqual([])

  // Leaves the page so that opening it again runs its start under the blocked permission.
  await simulatePhoneEvent(page, 'back')
  await simulatePhoneEvent(page, 'permission', { name: 'position', state: 'blocked' })
  await openPage(page, '/pages/people_nearby/index')
  const question = page.getByRole('alertdialog', { name: '权限申请' })
  await question.getByRole('button', { name: '取消' }).click()
  // The question must not return when it closes.
  await page.waitForTimeout(800)
  // Without the pause, this would pass as soon as the dialog closed, before a second one had time
  // to open.
  await expect(question).toBeHidden()
  await expectPage(page, 'pages/people_nearby/index')
})
