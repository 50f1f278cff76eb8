import type { Page } from '@playwright/test'
import { appOf, ask, dev, newFriends, onPage, onTop, open, panel } from './people'
import { expect, test } from './test'

interface Tray {
  tray: { title: string, text: string, tag: string, tap: () => void }[]
}

/** The browser's notices, where a test can read and tap them; the user is asked first. */
function watchTray(page: Page): Promise<void> {
  return page.evaluate(() => {
    const tray: Tray['tray'] = (window as unknown as Tray).tray = []
    class Notice {
      static permission: NotificationPermission = 'default'
      static requestPermission = async () => Notice.permission = 'granted'
      onclick = () => {}
      constructor(title: string, readonly options: NotificationOptions) {
        this.close()
        tray.push({ title, text: options.body!, tag: options.tag!, tap: () => this.onclick() })
      }

      close() {
        const place = tray.findIndex(({ tag }) => tag === this.options.tag)
        if (place >= 0)
          tray.splice(place, 1)
      }
    }
    window.Notification = Notice as unknown as typeof Notification
  })
}

const notices = (page: Page) => page.evaluate(() => (window as unknown as Tray).tray.map(({ title, text }) => `${title}: ${text}`))

test('whoever isn\'t looking is told who wrote what, once the user wants it, and one tap leads there', async ({ browser, request }) => {
  const [anna, bo, me] = await newFriends(request, '安娜', '阿波', '林夏')
  const page = await appOf(browser, me)
  await watchTray(page)
  const say = (from: typeof anna, content: string, format = 0) =>
    dev(request, 'packet', { userId: me.user.id, packet: { action: '0', sender: from.user.id, receiver: me.user.id, format, content } })

  await say(anna, '在吗')
  await expect(onTop(page).getByText('在吗')).toBeVisible()
  await panel(page, 'hide')
  await say(anna, '有空看看')
  await expect(onTop(page).getByText('有空看看')).toBeVisible()
  expect(await notices(page)).toEqual([])
  await panel(page, 'show')
  await page.getByRole('alertdialog').getByRole('button', { name: '通知我' }).click()

  await open(page, `/pages/member/user_data_setting?id=${bo.user.id}&isFri=true`)
  await onTop(page).getByRole('switch', { name: '消息免打扰' }).click()
  await expect(onTop(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await panel(page, 'back')

  await panel(page, 'hide')
  await say(bo, '打扰一下')
  await say(anna, JSON.stringify({ name: '旅行.pdf' }), 4)
  await expect.poll(() => notices(page)).toEqual(['安娜: [文件]旅行.pdf'])
  await say(anna, '收到了吗{微笑}')
  await expect.poll(() => notices(page)).toEqual(['安娜: 收到了吗[微笑]'])

  const slip = await ask(request, anna, 'POST', '/message', { uid: me.user.id, content: '发错人了', format: 0 })
  await expect.poll(() => notices(page)).toEqual(['安娜: 发错人了'])
  await ask(request, anna, 'DELETE', `/message/revoke/${slip}`)
  await expect.poll(() => notices(page)).toEqual(['安娜: 收到了吗[微笑]'])

  await page.evaluate(() => (window as unknown as Tray).tray[0].tap())
  await panel(page, 'show')
  await onPage(page, 'pages/dialog/index')
  await expect(onTop(page).getByRole('heading', { name: '安娜' })).toBeVisible()
  expect(await notices(page)).toEqual([])
})

test('a notice of the push service opens its chat in an app that was closed', async ({ browser, request }) => {
  const [anna, me] = await newFriends(request, '安娜', '林夏')
  const page = await appOf(browser, me)
  await page.reload()
  await panel(page, 'notice', { payload: JSON.stringify({ type: '0', id: anna.user.id, content: '她说"好"' }) })
  await onPage(page, 'pages/dialog/index')
  await expect(onTop(page).getByRole('heading', { name: '安娜' })).toBeVisible()
})
