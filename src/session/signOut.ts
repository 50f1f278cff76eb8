import type { StoredKey } from '@/store/cache'
import { WELCOME_PAGE } from '@/frame/routes'
import { navigate, topPage } from '@/frame/stack'
import { removeItem } from '@/store/cache'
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

async function forgetUser(): Promise<void> {
  const user = useUser()
  user.isChangeAccount = false
  await closeServices()
  user.SET_TOKEN('')
  user.SET_USER(undefined)
  user.CLEAR_LISTS()
  remove_user_storage_sync()
}

export function reopenWelcome(): void {
  setTimeout(() => {
    if (topPage()?.route.path !== WELCOME_PAGE.slice(1))
      navigate('reLaunch', WELCOME_PAGE)
  }, WELCOME_AFTER_MS)
}

let leaving: Promise<void> | undefined

/** Signs out and stays on the page, for callers that say why first. */
export function remove_user_no(): Promise<void> {
  leaving ??= inTurn(forgetUser).finally(() => leaving = undefined)
  return leaving
}

/** Signs out on this device and ends on the welcome page. */
export async function remove_user(): Promise<void> {
  await remove_user_no()
  reopenWelcome()
}
