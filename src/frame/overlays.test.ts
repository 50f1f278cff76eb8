import { beforeEach, expect, it } from 'vitest'
import { closeTopOverlay, confirm, showActionSheet, showAlert, shownDialog, shownSheet, shownTask, withProgressMask } from './overlays'
import { back, inactiveTabs, navigate, openInitialPages, pages, setNavigationGuard } from './stack/stack'

const CALL = '/pages/rtc/index'

beforeEach(() => {
  setNavigationGuard(() => true)
  pages.splice(0)
  inactiveTabs.splice(0)
  openInitialPages('')
})

const shown = () => [shownDialog.value?.content, shownSheet.value?.title, shownTask.value?.text]

it('shows questions, sheets and masks only on their own page, and cancels them with it', async () => {
  const answers = [confirm('删除？'), showActionSheet(['拍照'], '照片')]
  let finishUpload = () => {}
  const uploads = withProgressMask('第一张', () => new Promise<void>(resolve => finishUpload = resolve))
    .then(() => withProgressMask('第二张', () => new Promise(() => {})))
  expect(shown()).toEqual(['删除？', '照片', '第一张'])

  navigate('navigateTo', CALL)
  finishUpload()
  await Promise.race([uploads, new Promise(resolve => setTimeout(resolve))])
  expect(shown()).toEqual([undefined, undefined, undefined])
  expect(closeTopOverlay()).toBe(false)
  back()
  expect(shown()).toEqual(['删除？', '照片', '第二张'])

  navigate('switchTab', '/pages/index/center')
  expect(shown()).toEqual([undefined, undefined, undefined])
  navigate('switchTab', '/pages/index/index')
  expect(shown()).toEqual(['删除？', '照片', '第二张'])

  const notice = showAlert('请重新登录')
  navigate('reLaunch', '/pages/auth/login_arr')
  expect(await Promise.all(answers)).toEqual([false, undefined])
  expect(shown()).toEqual(['请重新登录', undefined, undefined])
  shownDialog.value!.close(true)
  expect(await notice).toBe(true)
})
