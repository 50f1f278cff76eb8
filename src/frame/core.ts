import type { PageParams } from './stack/address'
import type { Report } from '@/wire/dialog'
import { readJson } from '@/common/json'
import { writeClipboard } from '@/platform/clipboard'
import { make_phone_call } from './outside/phoneCall'
import { toast } from './overlays'
import { get_page_url } from './stack/address'
import { ENTRY_PAGE } from './stack/routes'
import { back, navigate, topPage } from './stack/stack'

/** Texts that many pages share */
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

const REDIRECT_MS = 800

/** A page's address from a short path; addresses of the web open in the app's own browser page. */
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

/** Opens a short path: 0 above this page, 1 in its place, 2 alone, 4 a tab. "tel:" dials. */
export function navito(path = '', params: PageParams = {}, mode: 0 | 1 | 2 | 4 = 0): boolean {
  if (path.startsWith('tel:')) {
    make_phone_call(path.slice('tel:'.length))
    return true
  }
  const url = page(path, params)
  return url !== '' && navigate(METHODS[mode]!, url)
}

export function goBack(): void {
  if (!back())
    navigate('switchTab', ENTRY_PAGE)
}

/** Where a toast or a server's report may lead: "back", "home", "login" or a short path */
function lead(redirect: string): void {
  if (redirect === 'back')
    goBack()
  else if (redirect === 'home')
    navito('index/index', {}, 2)
  else if (redirect === 'login')
    navito('auth/index', { act: 'login' }, 1)
  else
    navito(redirect, {}, 1)
}

/** A toast that leads on 800 ms later, unless the user has gone elsewhere by then */
export function toastAndGo(text: string, redirect = '', type?: 'success'): void {
  toast(text, type)
  const page = topPage()
  if (redirect)
    setTimeout(() => page === topPage() && lead(redirect), REDIRECT_MS)
}

const NOT_YET: Report = { message: '敬请期待', redirect: 'back', type: 'error' }

/** Shows a report, which may come as JSON text, and goes where it leads: back, if it names nothing and `goesBack` is set. */
export function report(given: Report | string | null, goesBack = false): void {
  const { message, redirect = '', type, url, act } = given === null ? NOT_YET : readJson<Report>(given) ?? {}
  const goal = redirect || (goesBack ? 'back' : '')
  if (url && act === 'redirect')
    navito(url, {}, 1)
  if (message && type === 'redirect' && goal)
    lead(goal)
  else if (message)
    toastAndGo(message, goal, type === 'success' ? type : undefined)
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
