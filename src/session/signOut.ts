import { unregister } from '@/api/account'
import { isRefusedWith, isUnanswered, TOKEN_EXPIRED } from '@/api/client'
import { deleteDatabases } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { dialogs, showAlert, withLoadingMask } from '@/frame/overlays'
import { WELCOME_PAGE } from '@/frame/stack/routes'
import { navigate, topPage } from '@/frame/stack/stack'
import { setTabBadge, tabBar } from '@/frame/tabBar/tabBar'
import { deleteDownloads } from '@/platform/downloads'
import { deleteIndexedDb, outboxNameOf } from '@/platform/indexedDb'
import { clearNotifications } from '@/platform/notifications'
import { removeItemsOfAccount, removeSessionItems } from '@/store/cache'
import { resetStores } from '@/store/resetStores'
import { removeSavedAccount } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { invalidateToken } from './endTokens'
import { sessionServices } from './services'
import { sessionState } from './sessionState'

const WELCOME_DELAY_MS = 300

async function logFailure(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  }
  catch (error) {
    console.error('sign-out', name, error)
  }
}

/** Disconnects first, so that no packet arrives for a closed database. A failing step doesn't stop the others. */
export async function closeServices(): Promise<void> {
  sessionState.phase = 'out'
  await logFailure('channel', sessionServices.disconnect)
  await logFailure('database', sessionServices.closeStore)
}

/** Signs out on this device. Call it only within `enqueueAccountChange`. */
export async function signOutLocally(): Promise<void> {
  await closeServices()
  removeSessionItems()
  resetStores()
  tabBar.list.forEach((_, tab) => setTabBadge(tab, 0))
  emitAppEvent('setAppBadge', 0)
  await logFailure('notices', clearNotifications)
}

export function openWelcomePage(): void {
  setTimeout(() => {
    if (topPage()?.route.path !== WELCOME_PAGE.slice(1))
      navigate('reLaunch', WELCOME_PAGE)
  }, WELCOME_DELAY_MS)
}

/** Signs out but stays on the page, so that the caller can explain why. */
export function remove_user_no(): Promise<void> {
  const user = useUser()
  const { token } = user
  return enqueueAccountChange(async () => {
    // Another user may have signed in meanwhile.
    if (user.token !== token)
      return
    await signOutLocally()
  })
}

/** Signs out on this device and opens the welcome page. */
export async function remove_user(): Promise<void> {
  await remove_user_no()
  if (!useUser().token)
    openWelcomePage()
}

/** Whether the user is signing out, so that an expired token needn't be reported */
let isSigningOut = false
const NOTICE = '登录提示'

/** Signs out because the server has rejected the token. */
export async function handleRefusedToken(token: string): Promise<void> {
  if (token !== useUser().token)
    return
  const isIntended = isSigningOut
  await remove_user()
  // A packet may have shown a more precise reason already.
  if (!isIntended && !dialogs.some(({ title }) => title === NOTICE))
    await showAlert('登录已失效：您的账号可能在其他设备上登录，或修改了密码。请重新登录', { title: NOTICE })
}

async function runSignOut(work: () => Promise<void>): Promise<void> {
  isSigningOut = true
  try {
    await work()
  }
  finally {
    isSigningOut = false
  }
}

/** Signing out doesn't wait longer than this for the last requests. */
const LAST_REQUESTS_TIMEOUT_MS = 3000
const lastRequests: (() => Promise<unknown>)[] = []
/** Registers a request that must be sent before the user's token becomes invalid. */
export const runBeforeLogout = (work: () => Promise<unknown>): void => void lastRequests.push(work)

async function sendLastRequests(): Promise<void> {
  const timeout = new Promise(resolve => setTimeout(resolve, LAST_REQUESTS_TIMEOUT_MS))
  await Promise.race([timeout, Promise.allSettled(lastRequests.map(work => work()))])
}

/** Signs out at the user's request: also invalidates the token on the server and removes the account from the saved ones. */
export const logout = (): Promise<void> => runSignOut(async () => {
  const { user, token } = useUser()
  await withLoadingMask('退出登录中...', sendLastRequests().then(() => invalidateToken(token)))
  if (user)
    removeSavedAccount(user.id)
  await remove_user()
})

/**
 * Deletes the account. If the first response got lost, the second attempt is refused because the account no longer
 * exists, which counts as success.
 */
async function deleteAccount(): Promise<void> {
  const { token } = useUser()
  try {
    await unregister()
  }
  catch (error) {
    if (!isUnanswered(error))
      throw error
    await unregister().catch((again) => {
      const isOver = useUser().token !== token || isRefusedWith(again, TOKEN_EXPIRED)
      if (!isOver)
        throw again
    })
  }
}

/** Deletes the user's account and, once the server has agreed, all its data on this device. */
export async function cancelAccount(): Promise<void> {
  const { id } = useUser().user!
  await runSignOut(async () => {
    await deleteAccount()
    removeSavedAccount(id)
    await remove_user()
  })
  await logFailure('database', () => deleteDatabases(id))
  removeItemsOfAccount(id)
  await logFailure('files', deleteDownloads)
  await logFailure('outbox', async () => void await deleteIndexedDb(outboxNameOf(id)))
}
