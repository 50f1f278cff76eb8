import { beforeEach, expect, it, vi } from 'vitest'
import { report } from './core'
import { overlays } from './overlays'
import { back, navigate, openInitialPages, pages, setNavigationGuard, topPage } from './stack/stack'

const PAGE = 'pages/member/emoticons'

beforeEach(() => {
  vi.useFakeTimers()
  setNavigationGuard(() => true)
  pages.splice(0)
  openInitialPages('')
  navigate('navigateTo', `/${PAGE}`)
  overlays.toast.text = ''
  return () => {
    vi.runAllTimers()
    vi.useRealTimers()
  }
})

it.each<[what: string, given: Parameters<typeof report>, text: string, now: string, later: string]>([
  ['nothing', [null], '敬请期待', PAGE, 'pages/index/index'],
  ['a text that holds no record', ['<html>'], '', PAGE, PAGE],
  ['a message', [{ message: '已下架' }], '已下架', PAGE, PAGE],
  ['a message for a page that then closes', ['{"message":"已下架","type":"error"}', true], '已下架', PAGE, 'pages/index/index'],
  ['a path', [{ message: '请登录', redirect: 'login' }], '请登录', PAGE, 'pages/auth/index'],
  ['a silent path', [{ message: '请登录', redirect: 'login', type: 'redirect' }], '', 'pages/auth/index', 'pages/auth/index'],
])('formats and updates %s', (_, given, text, now, later) => {
  report(...given)
  expect([overlays.toast.text, topPage()!.route.path]).toEqual([text, now])
  vi.advanceTimersByTime(800)
  expect(topPage()!.route.path).toBe(later)
})

it('closes only its own page', () => {
  navigate('navigateTo', '/pages/dialog/index?id=2')
  report(null)
  back()
  vi.advanceTimersByTime(800)
  expect(topPage()!.route.path).toBe(PAGE)
})
