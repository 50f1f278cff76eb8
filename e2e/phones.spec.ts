import type { APIRequestContext, Page } from '@playwright/test'
import type { Person } from './people'
import type { Phone } from './phone/phone'
import type { PhoneSystem } from './phone/pluginHeaders'
import { Buffer } from 'node:buffer'
import { mkdirSync } from 'node:fs'
import { chatAddress, chatWindow } from './chats'
import { button, createFriends, expectPage, openApp, openPage, requestAs, submitSignInForm, tapAndPause, topPage, waitForAnimations } from './people'
import { createPhone } from './phone/phone'
import { test as browserTest, expect } from './test'

const test = browserTest.extend<{ system: PhoneSystem, phone: Phone }>({
  system: ['android', { option: true }],
  phone: async ({ browser, origin, system }, use, info) => {
    const folder = info.outputPath('files')
    mkdirSync(folder, { recursive: true })
    await use(await createPhone(browser, { system, name: info.testId, folder, serverUrl: origin }))
  },
})

const messages = (page: Page) => chatWindow(page).getByRole('article')
const pictures = (page: Page) => messages(page).getByRole('button', { name: '查看图片' })
const voiceMessages = (page: Page) => messages(page).getByRole('button', { name: /语音 \d 秒/ })
const chatInList = (page: Page, name: string) => page.getByRole('tabpanel', { name: '消息' }).getByRole('button', { name })

const sendText = (request: APIRequestContext, from: Person, to: Person, content: string) =>
  requestAs(request, from, 'POST', '/message', { uid: to.user.id, content, format: 0 })

async function sendFile(request: APIRequestContext, from: Person, to: Person, name: string) {
  const buffer = Buffer.alloc(2048)
  await request.post(`/file/chat-space/${name}`, { headers: { 'access-token': from.token }, multipart: { file: { name, mimeType: 'text/plain', buffer } } })
  await requestAs(request, from, 'POST', '/message', { uid: to.user.id, content: JSON.stringify({ bucket: 'chat-space', file: name, name, size: buffer.length }), format: 4 })
}

for (const system of ['android', 'ios'] as const) {
  test.describe(system, () => {
    test.use({ system })

    test('after the first sign-in, sent pictures and voice messages outlast a restart without a network', async ({ phone, browser, request }) => {
      const [me, anna] = await createFriends(request, '林夏', '安娜')
      const hers = await openApp(browser, anna, chatAddress(me))
      const page = await phone.startApp()
      await button(page, '登录').click()
      await submitSignInForm(page, me.user.telephone)
      await expectPage(page, 'pages/index/index')

      await openPage(page, chatAddress(anna).slice(2))
      await page.getByRole('button', { name: '更多' }).click()
      const [chooser] = await Promise.all([page.waitForEvent('filechooser'), button(page, '图片').click()])
      await chooser.setFiles('docs/mivora.webp')
      await expect(pictures(hers)).toBeVisible()
      await button(page, '语音').click()
      await button(page, '按住 说话').hover()
      await page.mouse.down()
      await page.waitForTimeout(2500)
      await page.mouse.up()
      await expect(voiceMessages(hers)).toBeVisible()

      await phone.closeApp()
      await page.context().setOffline(true)
      const restarted = await phone.startApp()
      await chatInList(restarted, '安娜').click()
      await expect(pictures(restarted)).toBeVisible()
      await expect(voiceMessages(restarted)).toBeVisible()
    })

    test('a received file opens in another app, and a notification and a link start the app', async ({ phone, request }) => {
      const [me, anna, bo] = await createFriends(request, '林夏', '安娜', '阿波')
      phone.signIn(me)
      const page = await phone.startApp()
      await sendFile(request, anna, me, '报告.txt')
      await chatInList(page, '安娜').click()
      await tapAndPause(messages(page).getByRole('button', { name: '文件 报告.txt' }))
      await button(page, '下载文件').click()
      await button(page, '打开文件').click()
      await expect.poll(() => phone.openedFiles).toHaveLength(1)

      // The app asks for notifications only after the user has missed one.
      await phone.leaveApp()
      await sendText(request, bo, me, '在吗')
      await expect(page.getByText('在吗')).toBeAttached()
      await phone.returnToApp()
      await page.getByRole('alertdialog').getByRole('button', { name: '通知我' }).click()
      await expect.poll(() => phone.permissions.notifications).toBe('granted')
      await phone.leaveApp()
      await sendText(request, bo, me, '有空看看')
      await expect.poll(() => [...phone.notifications.values()]).toMatchObject([{ title: '阿波', body: '有空看看' }])
      await phone.closeApp()
      await phone.tapNotification('有空看看')
      const startedByNotification = await phone.startApp()
      await expect(topPage(startedByNotification).getByRole('heading', { name: '阿波' })).toBeVisible()

      await phone.closeApp()
      await phone.openLink(`kvtim://{"t":0,"i":${anna.user.id}}`)
      await expectPage(await phone.startApp(), 'pages/member/user_info')
    })

    test('a call continues while another app is in front', async ({ phone, browser, request }) => {
      const [me, anna] = await createFriends(request, '林夏', '安娜')
      phone.signIn(me)
      const [page, hers] = await Promise.all([phone.startApp(), openApp(browser, anna, `/#/pages/member/user_info?uid=${me.user.id}`)])
      await button(hers, '语音通话').click()
      await page.getByRole('alertdialog', { name: /来电/ }).getByRole('button', { name: '接听' }).click()
      await expect(topPage(hers).getByRole('timer')).toHaveText(/[1-9]/)
      await phone.leaveApp()
      // Android stops the microphone of an app in the background unless a notification shows why it's on.
      await expect.poll(() => phone.backgroundNotification).toBe(system === 'android' ? '正在通话' : undefined)
      await phone.returnToApp()
      await button(page, '挂断').click()
      await expect.poll(() => phone.backgroundNotification).toBeUndefined()
      await expect(topPage(hers).getByRole('timer')).toBeHidden()
    })

    test('a refused camera is explained once, and the page that needs it closes', async ({ phone, request }) => {
      const [me] = await createFriends(request, '林夏')
      phone.signIn(me)
      phone.refusedPermissions.push('camera')
      // On Android, only the second refusal is permanent.
      if (system === 'android')
        phone.permissions.camera = 'prompt-with-rationale'
      const page = await phone.startApp()
      await expectPage(page, 'pages/index/index')
      const styles = system === 'android' ? { StatusBar: 'LIGHT', SystemBars: 'LIGHT' } : { StatusBar: 'LIGHT' }
      await expect.poll(() => phone.statusBarStyles).toEqual(styles)
      await openPage(page, '/pages/index/scan')
      const explanation = page.getByRole('alertdialog', { name: '权限申请' })
      await expect(explanation).toBeVisible()
      await waitForAnimations(page)
      await explanation.getByRole('button', { name: '取消' }).click()
      await expectPage(page, 'pages/index/index')
      await expect(explanation).toHaveCount(0)
      expect(phone.questions).toEqual(['camera'])
    })
  })
}

test.describe('an Android web view without an event for a cancelled file picker', () => {
  test.use({ userAgent: 'Mozilla/5.0 (Linux; Android 12; wv) AppleWebKit/537.36 (KHTML, like Gecko) Version/4.0 Chrome/112.0.0.0 Mobile Safari/537.36' })

  test('lets the user open it again', async ({ phone, request }) => {
    const [me] = await createFriends(request, '林夏')
    phone.signIn(me)
    const page = await phone.startApp()
    await expectPage(page, 'pages/index/index')
    await openPage(page, '/pages/index/scan')
    const album = button(page, '相册')
    await Promise.all([page.waitForEvent('filechooser'), album.click()])
    await expect(album).toBeDisabled()
    await phone.leaveApp()
    await phone.returnToApp()
    await expect(album).toBeEnabled()
  })
})
