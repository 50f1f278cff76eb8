import type { CurrentUser } from '@/wire/user'
import { findRoute } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { onPanelMessage } from '@/platform/devPanel'
import { setItem } from '@/store/cache'

/** Lets the development panel open pages and sign in as a seeded user. */
export function followDevPanel(): void {
  onPanelMessage('open', ({ url }) => {
    const isTab = findRoute(url.split('?')[0])?.tab !== undefined
    navigate(isTab ? 'switchTab' : 'navigateTo', url)
  })
  onPanelMessage('signIn', ({ token, user }) => {
    setItem('accessToken', token)
    setItem('user', user as CurrentUser)
    // Changing only the hash would start a navigation and cancel the reload.
    history.replaceState(history.state, '', location.pathname)
    location.reload()
  })
}
