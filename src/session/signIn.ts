import type { SignInReply } from '@/wire/login'
import type { CurrentUser } from '@/wire/user'
import { ApiError, isUnanswered } from '@/api/client'
import { DatabaseFull } from '@/db/database'
import { hint_text, showLoading } from '@/frame/overlays'
import { ENTRY_PAGE, WELCOME_PAGE } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { STORAGE_FULL } from '@/frame/submit'
import { setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { getBlackList } from './blackList'
import { get_kvt_user } from './records'
import { sessionServices } from './services'
import { sessionState, showAsFetching } from './sessionState'
import { closeServices, signOutLocally } from './signOut'
import { hasAccountData, loadAccountDataOnce, toastIfRefused } from './syncAccount'

/** After this time the chat list is shown while messages are still arriving. */
const CATCH_UP_TIMEOUT_MS = 3000

const SWITCHING_ACCOUNT = '切换账号中...'

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

/**
 * Completes every kind of sign-in. Ends on the chat tab, or signed out if a step fails. If a user is signed in already,
 * switches to the new account.
 */
export async function login_call_back({ token, data: account }: SignInReply): Promise<void> {
  if (!token || !account?.id)
    throw showError('登录失败，请重试')
  await enqueueAccountChange(() => useUser().token ? changeAccount(token, account) : openAccount(token, account))
}

async function changeAccount(token: string, account: CurrentUser): Promise<void> {
  const user = useUser()
  const hideLoading = showLoading(SWITCHING_ACCOUNT)
  const previous = { token: user.token, user: user.user! }
  try {
    await signOutLocally()
    user.isChangeAccount = true
    // Closes all pages of the previous account.
    navigate('reLaunch', WELCOME_PAGE)
    await openAccount(token, account, SWITCHING_ACCOUNT).catch(async (error) => {
      // The previous sign-in is still valid, so return to it.
      await openAccount(previous.token, previous.user, SWITCHING_ACCOUNT).catch(() => {})
      throw error
    })
  }
  finally {
    user.isChangeAccount = false
    hideLoading()
  }
}

/** A connection error doesn't matter if the contacts are stored on this device. */
const canWorkOffline = (error: unknown, { id }: CurrentUser) => hasAccountData(id) && isUnanswered(error)

async function openAccount(token: string, account: CurrentUser, notice = '初始化本地数据库'): Promise<void> {
  const user = useUser()
  const hideLoading = showLoading(notice)
  try {
    await closeServices()
    user.SET_TOKEN(token)
    user.SET_USER(account)
    await openStore(account)
    await loadAccountDataOnce(account.id).catch(error => canWorkOffline(error, account) || cancelSignIn(error))
    // Saved only now, so that a failed sign-in isn't offered in the account list.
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

/** Loads the rest in the background. Pages that need it fetch it again if this fails. */
function loadRemainingData(): void {
  const hideLoading = showLoading('初始化离线消息')
  Promise.race([inBackground('catch up', () => showAsFetching(sessionServices.catchUp())), wait(CATCH_UP_TIMEOUT_MS)]).then(hideLoading)
  inBackground('block lists', getBlackList)
  inBackground('sister platform', () => get_kvt_user(true))
}

/** Opens the user's database. If that fails, reloads the app, whose start offers to retry or repair it. */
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

/** Signs out again if the contacts couldn't be loaded or stored. */
async function cancelSignIn(error: unknown): Promise<never> {
  await signOutLocally()
  if (!(error instanceof ApiError)) {
    console.error('account data', error)
    throw showError(error instanceof DatabaseFull ? STORAGE_FULL : '本地数据没有保存，请重试')
  }
  toastIfRefused(error)
  throw error
}

/** Shows an error and returns it as an `ApiError`, which callers don't show again. */
function showError(why: string): ApiError {
  hint_text(why)
  return new ApiError(why, 0)
}

async function inBackground(name: string, run: () => Promise<unknown>): Promise<void> {
  try {
    await run()
  }
  catch (error) {
    console.error(name, error)
  }
}
