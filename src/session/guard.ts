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
  // Shown when the user denies the photo permission while registering
  '/pages/welfare/permission_box',
])

export function isPublicRoute(url: string): boolean {
  return PUBLIC_ROUTES.has(url.split('?')[0])
}

/** Sends users who aren't signed in to the welcome page when they open a page that isn't public. Going back is always allowed. */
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
