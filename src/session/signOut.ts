import { unregister } from '@/api/account'
import { isNoResponseError, isRefusedWith, TOKEN_EXPIRED } from '@/api/client'
import { deleteUserDatabaseFiles } from '@/db/currentDatabase'
import { emitAppEvent } from '@/frame/appEvents'
import { dialogs, showAlert, withLoadingMask } from '@/frame/overlays'
import { WELCOME_PAGE } from '@/frame/stack/routes'
import { activePage, navigate } from '@/frame/stack/stack'
import { setTabBadge, tabBar } from '@/frame/tabBar/tabBar'
import { deleteAllDownloads } from '@/platform/downloads'
import { deleteIndexedDb, outboxDbNameOf } from '@/platform/indexedDb'
import { clearNotifications } from '@/platform/notifications'
import { removeItemsOfDeletedAccount, removeSessionItems } from '@/store/cache'
import { resetStores } from '@/store/resetStores'
import { removeSavedAccount } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { sessionServices } from './services'
import { sessionState } from './sessionState'
import { invalidateTokenNowOrLater } from './tokenInvalidation'

const WELCOME_DELAY_MS = 300

async function logFailure(name: string, step: () => Promise<void>): Promise<void> {
  try {
    await step()
  }
  catch (error) {
    console.error('sign-out', name, error)
  }
}

/**
 * Disconnects from the message server, then closes the database, so that no packet arrives for a closed database. If a
 * step fails, the error is only logged.
 */
export async function closeSessionServices(): Promise<void> {
  sessionState.phase = 'out'
  await logFailure('channel', sessionServices.disconnect)
  await logFailure('database', sessionServices.closeStore)
}

/**
 * Signs out on this device without informing the server: closes the connection and the database and clears the
 * session's data. Call this only within `enqueueAccountChange`.
 */
export async function signOutLocally(): Promise<void> {
  await closeSessionServices()
  removeSessionItems()
  resetStores()
  tabBar.list.forEach((_, tab) => setTabBadge(tab, 0))
  emitAppEvent('setAppBadge', 0)
  await logFailure('notices', clearNotifications)
}

export function openWelcomePage(): void {
  setTimeout(() => {
    if (activePage()?.route.path !== WELCOME_PAGE.slice(1))
      navigate('reLaunch', WELCOME_PAGE)
  }, WELCOME_DELAY_MS)
}

/** Signs out on this device but stays on the page, so that the caller can explain the reason there. */
export function remove_user_no(): Promise<void> {
  const user = useUser()
  const { token } = user
  return enqueueAccountChange(async () => {
    // Another user may have signed in while this sign-out was waiting in the queue.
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

/**
 * Whether the user is signing out or deleting the account, so that a rejected token is expected and needn't be
 * explained
 */
let isSigningOut = false
const NOTICE_TITLE = '登录提示'

/**
 * Signs out because the server has rejected the token, and tells the user. Does nothing if the token isn't the current
 * one, or if nobody is signed in any more.
 */
export async function handleRefusedToken(token: string): Promise<void> {
  if (!token || token !== useUser().token)
    return
  const isIntended = isSigningOut
  await remove_user()
  // The server may also have sent a packet with the precise reason, which is then displayed already.
  if (!isIntended && !dialogs.some(({ title }) => title === NOTICE_TITLE))
    await showAlert('登录已失效：您的账号可能在其他设备上登录，或修改了密码。请重新登录', { title: NOTICE_TITLE })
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

/** Signing out waits at most this long for the requests registered with `registerPreLogoutTask`. */
const LAST_REQUESTS_TIMEOUT_MS = 3000
const lastRequests: (() => Promise<unknown>)[] = []
/** Registers work, such as a last request, that must run before the user's token becomes invalid. */
export const registerPreLogoutTask = (work: () => Promise<unknown>): void => void lastRequests.push(work)

async function sendLastRequests(): Promise<void> {
  const timeout = new Promise(resolve => setTimeout(resolve, LAST_REQUESTS_TIMEOUT_MS))
  await Promise.race([timeout, Promise.allSettled(lastRequests.map(work => work()))])
}

/**
 * Signs out because the user wants to: also invalidates the token on the server and removes the account from the saved
 * ones.
 */
export const logout = (): Promise<void> => runSignOut(async () => {
  const { user, token } = useUser()
  await withLoadingMask('退出登录中...', sendLastRequests().then(() => invalidateTokenNowOrLater(token)))
  if (user)
    removeSavedAccount(user.id)
  await remove_user()
})

/**
 * Deletes the account on the server. If no response arrives, tries again; if the server then rejects the token, the
 * first attempt has already deleted the account.
 */
async function deleteAccount(): Promise<void> {
  const { token } = useUser()
  try {
    await unregister()
  }
  catch (error) {
    if (!isNoResponseError(error))
      throw error
    await unregister().catch((retryError) => {
      const isAlreadyDeleted = useUser().token !== token || isRefusedWith(retryError, TOKEN_EXPIRED)
      if (!isAlreadyDeleted)
        throw retryError
    })
  }
}

/**
 * Deletes the user's account on the server, then signs out and deletes the account's data and all downloaded files on
 * this device.
 */
export async function deleteAccountAndLocalData(): Promise<void> {
  const { id } = useUser().user!
  await runSignOut(async () => {
    await deleteAccount()
    removeSavedAccount(id)
    await remove_user()
  })
  await logFailure('database', () => deleteUserDatabaseFiles(id))
  removeItemsOfDeletedAccount(id)
  await logFailure('files', deleteAllDownloads)
  await logFailure('outbox', async () => void await deleteIndexedDb(outboxDbNameOf(id)))
}
