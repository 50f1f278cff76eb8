import type { SignInReply } from '@/wire/login'
import type { CurrentUser } from '@/wire/user'
import { ApiError, isUnanswered } from '@/api/client'
import { DatabaseFull } from '@/db/engine'
import { hint_text, showLoading } from '@/frame/overlays'
import { ENTRY_PAGE, WELCOME_PAGE } from '@/frame/stack/routes'
import { navigate } from '@/frame/stack/stack'
import { NO_ROOM } from '@/frame/submit'
import { setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { isFilled, loadAccountData, tellRefused } from './accountData'
import { getBlackList } from './blackList'
import { inTurn } from './queue'
import { get_kvt_user } from './records'
import { services } from './services'
import { closeServices, forgetUser } from './signOut'
import { state, whileFetching } from './state'

/** Somebody who was away for long sees the chats fill up. */
const LONGEST_CATCH_UP_MS = 3000

const CHANGING = '切换账号中...'

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

/**
 * Every way of signing in ends here: with the new account on the chat tab, or, when a step fails,
 * with nobody signed in. With somebody signed in already it changes over to the new account.
 */
export async function login_call_back({ token, data: account }: SignInReply): Promise<void> {
  if (!token || !account?.id)
    throw told('登录失败，请重试')
  await inTurn(() => useUser().token ? change(token, account) : enter(token, account))
}

async function change(token: string, account: CurrentUser): Promise<void> {
  const user = useUser()
  const changed = showLoading(CHANGING)
  const former = { token: user.token, user: user.user! }
  try {
    await forgetUser()
    user.isChangeAccount = true
    // Nothing of the account that goes stays open.
    navigate('reLaunch', WELCOME_PAGE)
    await enter(token, account, CHANGING).catch(async (error) => {
      // The former sign-in is as good as before.
      await enter(former.token, former.user, CHANGING).catch(() => {})
      throw error
    })
  }
  finally {
    user.isChangeAccount = false
    changed()
  }
}

/** A connection that is lost now keeps nobody from the contacts that this device has. */
const mayDoWithout = (error: unknown, { id }: CurrentUser) => isFilled(id) && isUnanswered(error)

async function enter(token: string, account: CurrentUser, notice = '初始化本地数据库'): Promise<void> {
  const user = useUser()
  const stored = showLoading(notice)
  try {
    await closeServices()
    user.SET_TOKEN(token)
    user.SET_USER(account)
    await openStore(account)
    await loadAccountData(account.id).catch(error => mayDoWithout(error, account) || giveUp(error))
    // Whoever gets in by halves isn't offered to the next one.
    setUserAll({ ...account, token })
    state.phase = 'ready'
    services.connect()
    fetchTheRest()
    navigate('switchTab', ENTRY_PAGE)
  }
  finally {
    stored()
  }
}

/** Nobody waits for these; what fails is fetched again by the pages that show it. */
function fetchTheRest(): void {
  const caughtUp = showLoading('初始化离线消息')
  Promise.race([inBackground('catch up', () => whileFetching(services.catchUp())), wait(LONGEST_CATCH_UP_MS)]).then(caughtUp)
  inBackground('block lists', getBlackList)
  inBackground('sister platform', () => get_kvt_user(true))
}

/** The start of the app offers to try again as long as the database doesn't open. */
async function openStore(account: CurrentUser): Promise<void> {
  try {
    await services.openStore(account)
  }
  catch (error) {
    console.error('database', error)
    location.reload()
    await new Promise(() => {})
  }
}

/** Without the account's contacts nobody is signed in by half. */
async function giveUp(error: unknown): Promise<never> {
  await forgetUser()
  if (!(error instanceof ApiError)) {
    console.error('account data', error)
    throw told(error instanceof DatabaseFull ? NO_ROOM : '本地数据没有保存，请重试')
  }
  tellRefused(error)
  throw error
}

/** Tells the user why, and answers an `ApiError`, so that no caller tells it a second time. */
function told(why: string): ApiError {
  hint_text(why)
  return new ApiError(why, 0)
}

async function inBackground(name: string, work: () => Promise<unknown>): Promise<void> {
  try {
    await work()
  }
  catch (error) {
    console.error(name, error)
  }
}
