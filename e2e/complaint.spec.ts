/*
 * Drives the complaint form in a real browser and checks both what the page shows and what the
 * server received. The first test goes through one form in stages: the upload fails, then the
 * complaint is refused, then it succeeds. Each stage relies on the input that the stage before has
 * left in place, so the order can't change. The second test opens the form directly with another
 * goal and checks that wording, reasons and the filed record follow it.
 */
import type { Page } from '@playwright/test'
import { button, createFriends, devRequest, expectHint, expectPage, fieldByPlaceholder, openApp, receivedRequests, simulatePhoneEvent, tapAndPause, topPage } from './people'
import { expect, test } from './test'

const pictures = (page: Page) => topPage(page).getByRole('button', { name: /^查看图片/ })

test('a complaint is sent with all its evidence; if that fails, the form keeps its input', async ({ browser, request }) => {
  const [anna, bo] = await createFriends(request, '安娜', '博文')
  const page = await openApp(browser, anna, `/#/pages/member/user_data_setting?id=${bo.user.id}&isFri=true`)
  await tapAndPause(button(page, '投诉'))
  await expect(topPage(page).getByText('请选择投诉该账号的原因：')).toBeVisible()
  await tapAndPause(button(page, '投诉须知'))
  await expect(topPage(page).getByRole('heading', { name: '投诉须知' })).toHaveCount(2)
  await tapAndPause(button(page, '返回'))
  await tapAndPause(button(page, '骚扰他人'))

  const words = fieldByPlaceholder(page, '投诉内容(必填)')
  await expect(button(page, '提交')).toBeDisabled()
  // The wait has to start before the click, or the event could pass unnoticed.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, '添加图片').click()])
  // One file is chosen nine times, which fills the form to its limit: the counter reads 9/9 and
  // the button for adding more disappears.
  await chooser.setFiles(Array.from({ length: 9 }, () => 'docs/mivora.webp'))
  await expect(pictures(page)).toHaveCount(9)
  await expect(button(page, '添加图片')).toHaveCount(0)
  await expect(topPage(page).getByText('9/9')).toBeVisible()
  await words.fill('深夜一直打电话')

  // Nothing clears this fault later, so the test counts on it being used up by the first
  // submission.
  await devRequest(request, 'fault', { path: '/inner/file/upload', mode: 'drop' })
  await button(page, '提交').click()
  await expectHint(page, '上传图片失败')
  await expect(button(page, '提交')).toBeEnabled()
  await expect(words).toHaveValue('深夜一直打电话')
  await expect(pictures(page)).toHaveCount(9)
  // Without its pictures, the complaint itself must not reach the server.
  expect(await receivedRequests(request, '/complaint/add')).toEqual([])
  await simulatePhoneEvent(page, 'back')
  await page.getByRole('alertdialog').getByRole('button', { name: '继续编辑' }).click()
  await expect(words).toHaveValue('深夜一直打电话')

  const uploads = async () => (await receivedRequests(request, '/inner/file/upload')).length
  await devRequest(request, 'fault', { path: '/complaint/add', mode: 'refuse', message: '请稍后再试' })
  await button(page, '提交').click()
  await expectHint(page, '请稍后再试')
  // Counted after the refusal, when the pictures have already arrived. The retry must leave this
  // number unchanged.
  const sent = await uploads()
  await button(page, '提交').click()
  await expectHint(page, '投诉提交成功')
  expect(await uploads(), 'what has arrived once isn\'t sent again').toBe(sent)
  // The refused attempt may be on record as well, so only the last request is examined.
  const filed = (await receivedRequests(request, '/complaint/add')).at(-1)!.body
  expect(filed).toMatchObject({ fid: String(bo.user.id), goal: 0, content: '深夜一直打电话' })
  // Identical files must still get nine different entries; if two shared one, the set would hold
  // eight.
  expect(new Set(filed.img).size).toBe(9)
  await expectPage(page, 'pages/complaint/index')
})

test('reports of a live room offer their own reasons', async ({ browser, request }) => {
  const [anna] = await createFriends(request, '安娜')
  const page = await openApp(browser, anna, '/#/pages/complaint/index?id=6&goal=3')
  await expect(topPage(page).getByText('请选择举报该直播的原因：')).toBeVisible()
  await expect(button(page, '举报须知')).toBeVisible()
  await tapAndPause(button(page, '诱导消费'))
  await fieldByPlaceholder(page, '举报内容(必填)').fill('一直催人付钱')
  await button(page, '提交').click()
  await expectHint(page, '举报提交成功')
  // An empty array matches only an empty array here, so this also shows that pictures are
  // optional.
  expect((await receivedRequests(request, '/complaint/add')).at(-1)!.body).toMatchObject({ fid: '6', goal: 3, img: [] })
})
