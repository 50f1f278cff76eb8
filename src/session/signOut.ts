import type { StoredKey } from '@/store/cache'
import { logout as endOnServer } from '@/api/login'
import { showBadges } from '@/data/badges'
import { whileLoading } from '@/frame/overlays'
import { WELCOME_PAGE } from '@/frame/routes'
import { navigate, topPage } from '@/frame/stack'
import { removeItem } from '@/store/cache'
import { forgetAccount } from '@/store/token'
import { useUser } from '@/store/user'
import { inTurn } from './queue'
import { services } from './services'
import { state } from './state'

const WELCOME_AFTER_MS = 300

const OF_THE_SIGNED_IN: StoredKey[] = ['user', 'accessToken', 'kvt_user', 'kvt_vip_user', 'teenagers', 'deviceid', 'user_skin', 'kvt_token', 'userShopInfo']

export function remove_user_storage_sync(): void {
  OF_THE_SIGNED_IN.forEach(removeItem)
}

async function quietly(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  }
  catch (error) {
    console.error('sign-out', name, error)
  }
}

/** The channel first, so that nothing arrives for a closed database; the token last. A step that fails doesn't hold the others up. */
export async function closeServices(): Promise<void> {
  state.phase = 'out'
  await quietly('channel', services.disconnect)
  await quietly('database', services.closeStore)
}

/** Ends whatever sign-in there is on this device. For those whose turn it is. */
export async function forgetUser(): Promise<void> {
  const user = useUser()
  await closeServices()
  user.SET_TOKEN('')
  user.SET_USER(undefined)
  user.CLEAR_LISTS()
  showBadges(0, 0)
  remove_user_storage_sync()
}

export function reopenWelcome(): void {
  setTimeout(() => {
    if (topPage()?.route.path !== WELCOME_PAGE.slice(1))
      navigate('reLaunch', WELCOME_PAGE)
  }, WELCOME_AFTER_MS)
}

/** Signs out and stays on the page, for callers that say why first. */
export function remove_user_no(): Promise<void> {
  const user = useUser()
  const { token } = user
  return inTurn(async () => {
    // Whoever has signed in while this waited stays.
    if (user.token !== token)
      return
    user.isChangeAccount = false
    await forgetUser()
  })
}

/** Signs out on this device and ends on the welcome page. */
export async function remove_user(): Promise<void> {
  await remove_user_no()
  if (!useUser().token)
    reopenWelcome()
}

/** The user's own sign-out: the server ends the token too, and this device no longer offers the account. */
export async function logout(): Promise<void> {
  const { user } = useUser()
  await whileLoading('退出登录中...', endOnServer())
  if (user)
    forgetAccount(user.id)
  await remove_user()
}
