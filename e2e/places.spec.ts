import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { createFriends, devRequest, openApp, simulatePhoneEvent, tapAndPause } from './people'
import { expect, test } from './test'

const WEST_LAKE = { latitude: 30.2766, longitude: 120.1506 }

const chatAddress = ({ user }: Person) => `/#/pages/dialog/index?id=${user.id}&action=0`
const topPage = (page: Page) => page.locator('[data-page]:not([inert])')
const button = (page: Page, name: string) => topPage(page).getByRole('button', { name, exact: true })
const places = (page: Page) => topPage(page).getByRole('radio')
const placeNames = (page: Page) => places(page).locator('.name').allTextContents()

async function setPosition(page: Page, position = WEST_LAKE) {
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation(position)
}

async function dragMap(page: Page, by: number) {
  const { x, y, width, height } = (await topPage(page).getByRole('application', { name: '地图' }).boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2 + by, { steps: 5 })
  // If the finger rests before it is lifted, the map stops instead of gliding on.
  await page.waitForTimeout(200)
  await page.mouse.up()
}

async function openTwoFriends(request: APIRequestContext, browser: Browser) {
  const [me, other] = await createFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([openApp(browser, me, chatAddress(other)), openApp(browser, other, chatAddress(me))])
  return { mine, theirs }
}

async function openMap(page: Page) {
  await button(page, '更多').click()
  await button(page, '位置').click()
}

test('a place is selected on the map and sent with its picture, and the recipient can open the route', async ({ browser, request }) => {
  const { mine, theirs } = await openTwoFriends(request, browser)
  await Promise.all([setPosition(mine), setPosition(theirs)])
  await openMap(mine)
  await expect(places(mine).first()).toBeChecked()
  const [nearest] = await placeNames(mine)

  // The response for the first map position arrives after the one for the second.
  await devRequest(request, 'fault', { path: '/map/around', mode: 'slow', ms: 2500 })
  await dragMap(mine, 90)
  await expect(button(mine, '确认选点')).toBeDisabled()
  await dragMap(mine, 90)
  await expect(places(mine).first()).toBeChecked()
  const top = await placeNames(mine)
  expect(top[0]).not.toBe(nearest)
  await mine.waitForTimeout(2500)
  expect(await placeNames(mine)).toEqual(top)

  // A tap on a place moves the map but doesn't reload the list.
  await places(mine).nth(2).click()
  await mine.waitForTimeout(1200)
  expect(await placeNames(mine)).toEqual(top)
  const address = await places(mine).nth(2).locator('.address').textContent()
  await places(mine).nth(10).scrollIntoViewIfNeeded()
  await places(mine).nth(19).scrollIntoViewIfNeeded()
  await expect.poll(() => places(mine).count()).toBeGreaterThan(20)
  await button(mine, '确认选点').click()

  const name = top[2]
  const card = (page: Page) => topPage(page).getByRole('button', { name: `位置：${name}` })
  await expect(card(mine)).toContainText(address!)
  await expect(card(theirs)).toContainText(address!)
  await expect.poll(() => card(theirs).locator('img').evaluate(picture => (picture as HTMLImageElement).naturalWidth)).toBe(400)
  await card(theirs).click()
  await expect(topPage(theirs).getByRole('heading', { name })).toBeVisible()
  await expect(topPage(theirs).locator('.marker img')).toHaveCount(2)
  await theirs.context().route('https://uri.amap.com/**', route => route.fulfill({ body: '' }))
  const way = theirs.waitForEvent('popup')
  await button(theirs, '导航').click()
  expect(decodeURIComponent((await way).url())).toContain(`${name}&mode=car`)
  await tapAndPause(button(theirs, '返回'))
  await expect(card(theirs)).toBeVisible()
})

test('without a position, the map says so, starts at a searched place and can be closed', async ({ browser, request }) => {
  const { mine } = await openTwoFriends(request, browser)
  await simulatePhoneEvent(mine, 'permission', { name: 'position', state: 'refused' })
  await openMap(mine)
  await expect(topPage(mine).getByText('没有获取到您的位置')).toBeVisible()
  await expect(button(mine, '确认选点')).toBeDisabled()
  await tapAndPause(button(mine, '返回'))
  // The chat's tool panel is still open after the map has closed.
  await button(mine, '位置').click()

  await tapAndPause(button(mine, '搜索地址'))
  const field = topPage(mine).getByPlaceholder('搜索地址')
  await expect(field).toBeFocused()
  await devRequest(request, 'fault', { path: '/map/tips', mode: 'slow', ms: 1500 })
  const first = mine.waitForRequest(/map\/tips/)
  await field.pressSequentially('灵隐')
  await expect(button(mine, '灵隐寺 西湖区法云弄1号')).toBeVisible()
  await field.fill('咖啡')
  await expect(topPage(mine).getByRole('button', { name: '咖啡' }).first()).toBeVisible()
  // Neither the late response for an earlier text nor a keyword without a position may appear in the list.
  await (await first).response()
  await expect(topPage(mine).getByText('灵隐寺')).toHaveCount(0)
  await expect(topPage(mine).getByText('咖啡', { exact: true })).toHaveCount(0)
  await button(mine, '清空').click()
  await expect(topPage(mine).getByText('咖啡')).toHaveCount(0)
  await field.fill('灵隐寺')
  await button(mine, '灵隐寺 西湖区法云弄1号').click()
  await expect(places(mine).first()).toContainText('灵隐寺')
})
