import { siteinfo } from '@/config/siteinfo'
import { copy } from '@/frame/core'
import { make_phone_call } from '@/frame/outside/phoneCall'
import { showActionSheet } from '@/frame/overlays'
import { get_url_obj } from '@/frame/stack/urls'
import { openExternalBrowser } from '@/platform/browser'
import { get_applyGroup } from '@/session/links/links'

/** Opens a link created by this app in the app, and any other web link in the browser. */
export async function openLink(address: string): Promise<void> {
  const isOpenedInApp = address.startsWith(siteinfo.html_url) && await get_applyGroup(get_url_obj(address))
  if (!isOpenedInApp && /^https?:\/\//i.test(address))
    openExternalBrowser(address)
}

export async function showPhoneNumberMenu(number: string): Promise<void> {
  const chosen = await showActionSheet(['呼叫', '复制号码'], `${number}可能是一个电话号码, 你可以`)
  if (chosen === 0)
    make_phone_call(number)
  else if (chosen === 1)
    copy(number, '已复制到粘贴板')
}
