import type { CurrentUser } from '@/wire/user'
import { findRoute } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { onPanel } from '@/platform/panel'
import { setItem } from '@/store/cache'

/** The development panel opens any page and signs in as any seeded user. */
export function obeyPanel(): void {
  onPanel('open', ({ url }) => {
    const isTab = findRoute(url.split('?')[0])?.tab !== undefined
    navigate(isTab ? 'switchTab' : 'navigateTo', url)
  })
  onPanel('signIn', ({ token, user }) => {
    setItem('accessToken', token)
    setItem('user', user as CurrentUser)
    // A change of the hash would be a step of its own, and break the reload off.
    history.replaceState(history.state, '', location.pathname)
    location.reload()
  })
}
