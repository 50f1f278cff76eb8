import type { SignInReply } from '@/wire/login'
import type { CurrentUser } from '@/wire/user'
import { ApiError, isNoResponseError } from '@/api/client'
import { DatabaseFull } from '@/db/database'
import { hint_text, showLoadingMask } from '@/frame/overlays'
import { ENTRY_PAGE, WELCOME_PAGE } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { STORAGE_FULL_MESSAGE } from '@/frame/submit'
import { setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { getBlackList } from './blackList'
import { get_kvt_user } from './records'
import { sessionServices } from './services'
import { sessionState, showListsAsLoadingDuring } from './sessionState'
import { closeSessionServices, signOutLocally } from './signOut'
import { fetchAndStoreInitialData, hasStoredContacts, toastIfAccountDataRefused } from './syncAccount'

/** After signing in, the loading mask disappears at the latest after this time, even if messages are still arriving. */
const CATCH_UP_TIMEOUT_MS = 3000

const SWITCHING_ACCOUNT = '切换账号中...'

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

/**
 * Finishes signing in after the server has accepted the user, by whatever method: opens the database, loads the
 * contacts and opens the chat tab. If the contacts can't be loaded, signs out again. If another user is signed in
 * already, switches accounts, and switches back if that fails. Does nothing if the user has left the page or cancelled
 * meanwhile: `canContinue` is a `createStillOnPageCheck` from before the request.
 */
export async function login_call_back({ token, data: account }: SignInReply, canContinue: () => Promise<boolean>): Promise<void> {
  if (!await canContinue())
    return
  if (!token || !account?.id)
    throw showError('登录失败，请重试')
  await enqueueAccountChange(() => useUser().token ? changeAccount(token, account) : openAccount(token, account))
}

async function changeAccount(token: string, account: CurrentUser): Promise<void> {
  const user = useUser()
  const hideLoading = showLoadingMask(SWITCHING_ACCOUNT)
  const previous = { token: user.token, user: user.user! }
  try {
    await signOutLocally()
    user.isChangeAccount = true
    // Closes all pages of the previous account.
    navigate('reLaunch', WELCOME_PAGE)
    await openAccount(token, account, SWITCHING_ACCOUNT).catch(async (error) => {
      // The previous account's token is still valid, so switch back to that account.
      await openAccount(previous.token, previous.user, SWITCHING_ACCOUNT).catch(() => {})
      throw error
    })
  }
  finally {
    user.isChangeAccount = false
    hideLoading()
  }
}

/**
 * Whether signing in can go on after this error: the server can't be reached, but the contacts are stored on this
 * device.
 */
const canWorkOffline = (error: unknown, { id }: CurrentUser) => hasStoredContacts(id) && isNoResponseError(error)

async function openAccount(token: string, account: CurrentUser, notice = '初始化本地数据库'): Promise<void> {
  const user = useUser()
  const hideLoading = showLoadingMask(notice)
  try {
    await closeSessionServices()
    user.SET_TOKEN(token)
    user.SET_USER(account)
    await openStore(account)
    await fetchAndStoreInitialData(account.id).catch(error => canWorkOffline(error, account) || cancelSignIn(error))
    // Saves the account only now, so that the list for switching accounts doesn't offer one whose sign-in has failed.
    setUserAll({ ...account, token })
    sessionState.phase = 'ready'
    sessionServices.connect()
    loadRemainingData()
    navigate('switchTab', ENTRY_PAGE)
  }
  finally {
    hideLoading()
  }
}

/**
 * Loads missed messages, blocked users and the linked account on the sister platform in the background. Failures are
 * only logged, because the app fetches all of these again later.
 */
function loadRemainingData(): void {
  const hideLoading = showLoadingMask('初始化离线消息')
  Promise.race([runInBackground('catch up', () => showListsAsLoadingDuring(sessionServices.catchUp())), wait(CATCH_UP_TIMEOUT_MS)]).then(hideLoading)
  runInBackground('block lists', getBlackList)
  runInBackground('sister platform', () => get_kvt_user(true))
}

/**
 * Opens the user's database. If that fails, reloads the app, which then offers to try again or to rebuild the database.
 */
async function openStore(account: CurrentUser): Promise<void> {
  try {
    await sessionServices.openStore(account)
  }
  catch (error) {
    console.error('database', error)
    location.reload()
    await new Promise(() => {})
  }
}

/**
 * Signs out again, because the contacts couldn't be loaded or stored, and rejects with an error that has been shown to
 * the user.
 */
async function cancelSignIn(error: unknown): Promise<never> {
  await signOutLocally()
  if (!(error instanceof ApiError)) {
    console.error('account data', error)
    throw showError(error instanceof DatabaseFull ? STORAGE_FULL_MESSAGE : '本地数据没有保存，请重试')
  }
  toastIfAccountDataRefused(error)
  throw error
}

/** Shows a message and returns it as an `ApiError`, because callers don't show errors of that class again. */
function showError(message: string): ApiError {
  hint_text(message)
  return new ApiError(message, 0)
}

async function runInBackground(name: string, run: () => Promise<unknown>): Promise<void> {
  try {
    await run()
  }
  catch (error) {
    console.error(name, error)
  }
}
