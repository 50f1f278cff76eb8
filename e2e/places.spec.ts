import type { APIRequestContext, Browser, Page } from '@playwright/test'
import type { Person } from './people'
import { appOf, dev, follow, newFriends, panel } from './people'
import { expect, test } from './test'

const WEST_LAKE = { latitude: 30.2766, longitude: 120.1506 }

const chatWith = ({ user }: Person) => `/#/pages/dialog/index?id=${user.id}&action=0`
const onTop = (page: Page) => page.locator('[data-page]:not([inert])')
const button = (page: Page, name: string) => onTop(page).getByRole('button', { name, exact: true })
const places = (page: Page) => onTop(page).getByRole('radio')
const names = (page: Page) => places(page).locator('.name').allTextContents()

async function standAt(page: Page, position = WEST_LAKE) {
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation(position)
}

async function drag(page: Page, by: number) {
  const { x, y, width, height } = (await onTop(page).getByRole('application', { name: '地图' }).boundingBox())!
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2, y + height / 2 + by, { steps: 5 })
  // A hand that rests lets the map stand.
  await page.waitForTimeout(200)
  await page.mouse.up()
}

async function twoFriends(request: APIRequestContext, browser: Browser) {
  const [me, other] = await newFriends(request, '陈雨', '林晓峰')
  const [mine, theirs] = await Promise.all([appOf(browser, me, chatWith(other)), appOf(browser, other, chatWith(me))])
  return { mine, theirs }
}

async function openMap(page: Page) {
  await button(page, '更多').click()
  await button(page, '位置').click()
}

test('a place is chosen on the map, sent with its picture, and shown to the other with the way there', async ({ browser, request }) => {
  const { mine, theirs } = await twoFriends(request, browser)
  await Promise.all([standAt(mine), standAt(theirs)])
  await openMap(mine)
  await expect(places(mine).first()).toBeChecked()
  const [nearest] = await names(mine)

  // The answer for the first drag comes after that for the second.
  await dev(request, 'fault', { path: '/map/around', mode: 'slow', ms: 2500 })
  await drag(mine, 90)
  await expect(button(mine, '确认选点')).toBeDisabled()
  await drag(mine, 90)
  await expect(places(mine).first()).toBeChecked()
  const top = await names(mine)
  expect(top[0]).not.toBe(nearest)
  await mine.waitForTimeout(2500)
  expect(await names(mine)).toEqual(top)

  // A tap on a place moves the map and leaves the list.
  await places(mine).nth(2).click()
  await mine.waitForTimeout(1200)
  expect(await names(mine)).toEqual(top)
  const address = await places(mine).nth(2).locator('.address').textContent()
  await places(mine).nth(10).scrollIntoViewIfNeeded()
  await places(mine).nth(19).scrollIntoViewIfNeeded()
  await expect.poll(() => places(mine).count()).toBeGreaterThan(20)
  await button(mine, '确认选点').click()

  const name = top[2]
  const card = (page: Page) => onTop(page).getByRole('button', { name: `位置：${name}` })
  await expect(card(mine)).toContainText(address!)
  await expect(card(theirs)).toContainText(address!)
  await expect.poll(() => card(theirs).locator('img').evaluate(picture => (picture as HTMLImageElement).naturalWidth)).toBe(400)
  await card(theirs).click()
  await expect(onTop(theirs).getByRole('heading', { name })).toBeVisible()
  await expect(onTop(theirs).locator('.marker img')).toHaveCount(2)
  await theirs.context().route('https://uri.amap.com/**', route => route.fulfill({ body: '' }))
  const way = theirs.waitForEvent('popup')
  await button(theirs, '导航').click()
  expect(decodeURIComponent((await way).url())).toContain(`${name}&mode=car`)
  await follow(button(theirs, '返回'))
  await expect(card(theirs)).toBeVisible()
})

test('without a position the map says so, opens at what is searched, and leads back', async ({ browser, request }) => {
  const { mine } = await twoFriends(request, browser)
  await panel(mine, 'permission', { name: 'position', state: 'refused' })
  await openMap(mine)
  await expect(onTop(mine).getByText('没有获取到您的位置')).toBeVisible()
  await expect(button(mine, '确认选点')).toBeDisabled()
  await follow(button(mine, '返回'))
  await openMap(mine)

  await follow(button(mine, '搜索地址'))
  const field = onTop(mine).getByPlaceholder('搜索地址')
  await expect(field).toBeFocused()
  await dev(request, 'fault', { path: '/map/tips', mode: 'slow', ms: 1500 })
  const first = mine.waitForRequest(/map\/tips/)
  await field.pressSequentially('灵隐')
  await expect(button(mine, '灵隐寺 西湖区法云弄1号')).toBeVisible()
  await field.fill('咖啡')
  await expect(onTop(mine).getByRole('button', { name: '咖啡' }).first()).toBeVisible()
  // The answer for a text that is gone, and a word that is no place
  await (await first).response()
  await expect(onTop(mine).getByText('灵隐寺')).toHaveCount(0)
  await expect(onTop(mine).getByText('咖啡', { exact: true })).toHaveCount(0)
  await button(mine, '清空').click()
  await expect(onTop(mine).getByText('咖啡')).toHaveCount(0)
  await field.fill('灵隐寺')
  await button(mine, '灵隐寺 西湖区法云弄1号').click()
  await expect(places(mine).first()).toContainText('灵隐寺')
})
