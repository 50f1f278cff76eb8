/*
 * Checks which messages lead to a browser notification, what it says, when it goes away and which
 * chat it opens. `recordNotifications` swaps the page's `Notification` for a class that keeps its
 * entries in `window.tray`, and `notificationTexts` reads them from there. The first test hides
 * and shows the app around incoming messages, some pushed as bare packets and some sent by a
 * friend's request. The second hands a notice to an app that has just been reloaded.
 */
import type { Page } from '@playwright/test'
import { createFriends, devRequest, expectPage, openApp, openPage, requestAs, simulatePhoneEvent, topPage } from './people'
import { expect, test } from './test'

interface Tray {
  tray: { title: string, text: string, tag: string, tap: () => void }[]
}

/** Replaces browser notifications, so that tests can read and tap them. The permission is still requested. */
function recordNotifications(page: Page): Promise<void> {
  // The replacement lives in the current document, so a reload would undo it. It has to be
  // installed after the app is open and before the first notification is expected.
  return page.evaluate(() => {
    // The local `tray` and `window.tray` are the same array. The class changes it in place with
    // `push` and `splice`; assigning a new array would leave the tests reading the old one.
    const tray: Tray['tray'] = (window as unknown as Tray).tray = []
    class Notice {
      static permission: NotificationPermission = 'default'
      /**
       * The assignment's value is also the result, so the caller gets 'granted' just as from the
       * browser's own method.
       */
      static requestPermission = async () => Notice.permission = 'granted'
      onclick = () => {}
      constructor(title: string, readonly options: NotificationOptions) {
        // Removes an entry with the same tag first, as browsers replace a notification whose tag
        // is used again. The tray thus holds at most one entry per tag. If there is none yet,
        // nothing is removed.
        this.close()
        // `tap` looks up `onclick` when it is called, so a handler assigned after construction
        // still runs.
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

/**
 * The texts are built inside the page because `tap` is a function, which can't be passed out to
 * the test.
 */
const notificationTexts = (page: Page) => page.evaluate(() => (window as unknown as Tray).tray.map(({ title, text }) => `${title}: ${text}`))

test('with permission, messages in the background show a notification with sender and text, and a tap opens the chat', async ({ browser, request }) => {
  const [anna, bo, me] = await createFriends(request, '安娜', '阿波', '林夏')
  const page = await openApp(browser, me)
  await recordNotifications(page)
  const say = (from: typeof anna, content: string, format = 0) =>
    devRequest(request, 'packet', { userId: me.user.id, packet: { action: '0', sender: from.user.id, receiver: me.user.id, format, content } })

  await say(anna, '在吗')
  await expect(topPage(page).getByText('在吗')).toBeVisible()
  await simulatePhoneEvent(page, 'hide')
  await say(anna, '有空看看')
  await expect(topPage(page).getByText('有空看看')).toBeVisible()
  // The message is already visible, so a notification would have had its chance. There is none
  // because permission hasn't been given yet; the dialog asks for it once the app is shown again.
  expect(await notificationTexts(page)).toEqual([])
  await simulatePhoneEvent(page, 'show')
  await page.getByRole('alertdialog').getByRole('button', { name: '通知我' }).click()

  await openPage(page, `/pages/member/user_data_setting?id=${bo.user.id}&isFri=true`)
  await topPage(page).getByRole('switch', { name: '消息免打扰' }).click()
  await expect(topPage(page).getByRole('switch', { name: '消息免打扰' })).toBeChecked()
  await simulatePhoneEvent(page, 'back')

  await simulatePhoneEvent(page, 'hide')
  // The muted friend writes first. When Anna's later message has its notification and the list
  // holds nothing else, his was really suppressed and not just late.
  await say(bo, '打扰一下')
  await say(anna, JSON.stringify({ name: '旅行.pdf' }), 4)
  await expect.poll(() => notificationTexts(page)).toEqual(['安娜: [文件]旅行.pdf'])
  // Replaces her notification about the file instead of adding a second one, and the code in
  // braces appears in square brackets.
  await say(anna, '收到了吗{微笑}')
  await expect.poll(() => notificationTexts(page)).toEqual(['安娜: 收到了吗[微笑]'])

  // Sent as a real request because revoking needs the id that it returns. After the revocation,
  // the notification goes back to her previous message instead of vanishing.
  const slip = await requestAs(request, anna, 'POST', '/message', { uid: me.user.id, content: '发错人了', format: 0 })
  await expect.poll(() => notificationTexts(page)).toEqual(['安娜: 发错人了'])
  await requestAs(request, anna, 'DELETE', `/message/revoke/${slip}`)
  await expect.poll(() => notificationTexts(page)).toEqual(['安娜: 收到了吗[微笑]'])

  // Tapped while the app is still hidden. Showing it must then lead to her chat and empty the
  // tray.
  await page.evaluate(() => (window as unknown as Tray).tray[0].tap())
  await simulatePhoneEvent(page, 'show')
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByRole('heading', { name: '安娜' })).toBeVisible()
  expect(await notificationTexts(page)).toEqual([])
})

test('a push notification opens its chat when the app was closed', async ({ browser, request }) => {
  const [anna, me] = await createFriends(request, '安娜', '林夏')
  const page = await openApp(browser, me)
  await page.reload()
  // The quotation marks in the text are escaped twice, once in the payload and once around it, and
  // must not keep the chat from opening.
  await simulatePhoneEvent(page, 'notice', { payload: JSON.stringify({ type: '0', id: anna.user.id, content: '她说"好"' }) })
  await expectPage(page, 'pages/dialog/index')
  await expect(topPage(page).getByRole('heading', { name: '安娜' })).toBeVisible()
})
