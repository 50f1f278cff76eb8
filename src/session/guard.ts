import { setNavigationGuard } from '@/frame/stack/stack'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { remove_user } from './signOut'

/** Routes that are accessible without signing in */
const PUBLIC_ROUTES = new Set([
  '/pages/auth/login_arr',
  '/pages/auth/index',
  '/pages/auth/kvt_login',
  '/pages/auth/qv_login',
  '/pages/auth/register',
  '/pages/auth/agreement',
  '/pages/member/agreement',
  '/pages/auth/forgot_password',
  '/update/index',
  '/pages/auth/uso_emergencial',
  '/pages/aliyun_web/aliyun_web',
  '/pages/auth/kvt_password',
  // Leads to the phone's settings after a refused permission, for example when a new user chooses an avatar
  '/pages/welfare/permission_box',
])

export function isPublicRoute(url: string): boolean {
  return PUBLIC_ROUTES.has(url.split('?')[0])
}

/**
 * Prevents users that aren't signed in from opening pages that need an account: opens the welcome page instead. Going
 * back is always allowed.
 */
export function RouteGuard(): void {
  const root = useRoot()
  const user = useUser()
  setNavigationGuard(({ url }) => {
    root.plusCircleIndex_show = false
    if (!url || isPublicRoute(url))
      return true
    if (!user.token) {
      remove_user()
      return false
    }
    return true
  })
}
