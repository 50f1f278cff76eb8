import type { PageParams } from './stack/urls'
import type { Report } from '@/wire/dialog'
import { tryParseJson } from '@/common/json'
import { writeClipboard } from '@/platform/clipboard'
import { make_phone_call } from './outside/phoneCall'
import { toast } from './overlays'
import { ENTRY_PAGE } from './stack/routes'
import { back, navigate, topPage } from './stack/stack'
import { get_page_url } from './stack/urls'

/** Common interface texts, for code outside this repository. The pages contain their own. */
export const langs = {
  text_back: '返回',
  text_contentover: '松开手开始加载',
  text_contentdown: '下拉加载更早的信息',
  text_confirm_title: '温馨提示',
  text_confirm_delete: '确定要删除吗？',
  text_delete_confirm: '删除后不可恢复，是否确定要删除？',
  text_friends_album: '动态',
  text_groupname: '群聊',
  text_empty: '空空如也',
  text_please_input_remark: '请填写备注信息',
  text_alert_app_action: '请在APP上使用此功能',
  text_dialog_delete: '您可以通过联系人重新发起会话',
  msg_no_anymore: '没有更多了~',
} as const

export const sounds = {
  call: '/static/music/call.mp3',
  close: '/static/music/close.wav',
  msg: '/static/music/msg.mp3',
  camera: '/static/music/camera.wav',
} as const

const REDIRECT_DELAY_MS = 800

/**
 * Turns a short path, such as "member/account", into the URL of a page. For an external URL, returns that of the app's
 * browser page; for a path without a target, such as "#", an empty text.
 */
export function page(path = 'index/index', params: PageParams = {}): string {
  if (!path || path === '#' || path.startsWith('javascript:'))
    return ''
  const hash = path.indexOf('#/pages/')
  const short = hash >= 0 ? path.slice(hash + '#/pages/'.length) : path
  const url = get_page_url(short, params)
  if (url.startsWith('http'))
    return get_page_url('/pages/web/index', { url })
  return url.startsWith('/pages/') ? url : `/pages/${url}`
}

const METHODS = ['navigateTo', 'redirectTo', 'reLaunch', undefined, 'switchTab'] as const

/**
 * Opens the page with a short path, such as "member/account". `mode`: 0 opens it on top, 1 replaces the current page, 2
 * replaces all pages, 4 switches to a tab. "tel:" dials a number.
 */
export function navito(path = '', params: PageParams = {}, mode: 0 | 1 | 2 | 4 = 0): boolean {
  if (path.startsWith('tel:')) {
    make_phone_call(path.slice('tel:'.length))
    return true
  }
  const url = page(path, params)
  return url !== '' && navigate(METHODS[mode]!, url)
}

export function goBackOrHome(): void {
  if (!back())
    navigate('switchTab', ENTRY_PAGE)
}

/**
 * Follows a redirect after a message: "back", "home", "login", or the short path of a page that replaces the current
 * one.
 */
function redirectTo(redirect: string): void {
  if (redirect === 'back')
    goBackOrHome()
  else if (redirect === 'home')
    navito('index/index', {}, 2)
  else if (redirect === 'login')
    navito('auth/index', { act: 'login' }, 1)
  else
    navito(redirect, {}, 1)
}

/** Shows a toast and redirects after 800 ms, unless the user has left the page. */
export function toastAndRedirect(text: string, redirect = '', type?: 'success'): void {
  toast(text, type)
  const page = topPage()
  if (redirect)
    setTimeout(() => page === topPage() && redirectTo(redirect), REDIRECT_DELAY_MS)
}

const NOT_AVAILABLE: Report = { message: '敬请期待', redirect: 'back', type: 'error' }

/**
 * Follows instructions that the server has sent instead of data, as an object or JSON: shows their message and goes
 * where they redirect. If they have no redirect, goes back if `goesBack` is set.
 */
export function report(given: Report | string | null, goesBack = false): void {
  const { message, redirect = '', type, url, act } = given === null ? NOT_AVAILABLE : tryParseJson<Report>(given) ?? {}
  const target = redirect || (goesBack ? 'back' : '')
  if (url && act === 'redirect')
    navito(url, {}, 1)
  if (message && type === 'redirect' && target)
    redirectTo(target)
  else if (message)
    toastAndRedirect(message, target, type === 'success' ? type : undefined)
}

export async function copy(text = '', done = '已复制到剪切板'): Promise<void> {
  if (!text)
    return toast('复制的内容为空')
  try {
    await writeClipboard(text)
    toast(done, 'success')
  }
  catch (error) {
    console.debug('clipboard', error)
    toast('复制失败')
  }
}

export const notopen = (): void => toast('暂未开放')
