import { interceptNavigation } from '@/frame/stack/stack'
import { useRoot } from '@/store/root'
import { useUser } from '@/store/user'
import { remove_user } from './signOut'

/** What a person without a sign-in may open */
const OPEN_TO_ALL = new Set([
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
  // A refused photo permission during the registration ends here.
  '/pages/welfare/permission_box',
])

export function isOpenToAll(url: string): boolean {
  return OPEN_TO_ALL.has(url.split('?')[0])
}

/** Every navigation but the way back needs a sign-in; without one it leads to the welcome page. */
export function RouteGuard(): void {
  const root = useRoot()
  const user = useUser()
  interceptNavigation(({ url }) => {
    root.plusCircleIndex_show = false
    if (!url || isOpenToAll(url))
      return true
    if (!user.token) {
      remove_user()
      return false
    }
    return true
  })
}
