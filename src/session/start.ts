import { confirm } from '@/frame/overlays'
import { pages } from '@/frame/stack'
import { useUser } from '@/store/user'
import { isOpenToAll, RouteGuard } from './guard'
import { inTurn } from './queue'
import { services } from './services'
import { remove_user } from './signOut'
import { state } from './state'

/** Opens the stored user's database; offers another try as long as it doesn't open. */
async function openStore(): Promise<boolean> {
  const { user } = useUser()
  if (!user)
    return false
  for (;;) {
    try {
      await inTurn(() => services.openStore(user))
      return true
    }
    catch (error) {
      console.error('database', error)
      state.phase = 'failed'
      if (!await confirm('本地数据暂时无法打开，请重试。', { title: '温馨提示', confirmText: '重试', cancelText: '退出登录' }))
        return false
    }
  }
}

/** Brings a stored sign-in back to life, or leads to the welcome page. */
export async function ISLOGIN(): Promise<void> {
  const user = useUser()
  if (!user.token) {
    // Somebody who reloads the registration goes on with it.
    if (isOpenToAll(pages.at(-1)!.url))
      state.phase = 'out'
    else
      await remove_user()
    return
  }
  if (!await openStore())
    return remove_user()
  state.phase = 'ready'
  services.connect()
  services.catchUp().catch(error => console.error('catch up', error))
}

export async function init(): Promise<void> {
  RouteGuard()
  await ISLOGIN()
}
