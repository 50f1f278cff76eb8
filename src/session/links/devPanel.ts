import type { CurrentUser } from '@/wire/user'
import { findRoute } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { onDevPanelMessage } from '@/platform/devPanel'
import { setItem } from '@/store/cache'

/** Lets the local server's development panel open pages in the app and sign in as a test user. */
export function handleDevPanelCommands(): void {
  onDevPanelMessage('open', ({ url }) => {
    const isTab = findRoute(url.split('?')[0])?.tab !== undefined
    navigate(isTab ? 'switchTab' : 'navigateTo', url)
  })
  onDevPanelMessage('signIn', ({ token, user }) => {
    setItem('accessToken', token)
    setItem('user', user as CurrentUser)
    // Removes the open page from the URL, so that the app starts with the chat tab after the reload. Setting
    // `location.hash` instead would start a navigation, which cancels the reload.
    history.replaceState(history.state, '', location.pathname)
    location.reload()
  })
}
