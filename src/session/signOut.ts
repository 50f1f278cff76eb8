import { unregister } from '@/api/account'
import { EXPIRED, isUnanswered, refusedWith } from '@/api/client'
import { eraseDb } from '@/db/session'
import { raise } from '@/frame/news'
import { dialogs, tell, whileLoading } from '@/frame/overlays'
import { WELCOME_PAGE } from '@/frame/stack/routes'
import { navigate, topPage } from '@/frame/stack/stack'
import { setTabBadge, tabBar } from '@/frame/tabBar/tabBar'
import { clearFiles } from '@/platform/files'
import { eraseIndexed, outboxOf } from '@/platform/indexed'
import { clearNotices } from '@/platform/notices'
import { removeItemsOf, removeItemsOfUser } from '@/store/cache'
import { emptyStores } from '@/store/reset'
import { forgetAccount } from '@/store/token'
import { useUser } from '@/store/user'
import { endToken } from './openTokens'
import { inTurn } from './queue'
import { services } from './services'
import { state } from './state'

const WELCOME_AFTER_MS = 300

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
  await closeServices()
  removeItemsOfUser()
  emptyStores()
  tabBar.list.forEach((_, tab) => setTabBadge(tab, 0))
  raise('setAppBadge', 0)
  await quietly('notices', clearNotices)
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
    // A user who has signed in meanwhile stays signed in.
    if (user.token !== token)
      return
    await forgetUser()
  })
}

/** Signs out on this device and ends on the welcome page. */
export async function remove_user(): Promise<void> {
  await remove_user_no()
  if (!useUser().token)
    reopenWelcome()
}

/** The user is about to leave: what the server says of the token then is no news. */
let leaving = false
const NOTICE = '登录提示'

/** The server doesn't know this sign-in any more, perhaps since the app was last open. */
export async function endRefused(token: string): Promise<void> {
  if (token !== useUser().token)
    return
  const isOwnWish = leaving
  await remove_user()
  // The channel may have said more of it.
  if (!isOwnWish && !dialogs.some(({ title }) => title === NOTICE))
    await tell('登录已失效：您的账号可能在其他设备上登录，或修改了密码。请重新登录', { title: NOTICE })
}

async function leave(work: () => Promise<void>): Promise<void> {
  leaving = true
  try {
    await work()
  }
  finally {
    leaving = false
  }
}

/** A server that says nothing holds nobody back. */
const FAREWELL_MS = 3000
const farewells: (() => Promise<unknown>)[] = []
/** What the server has to hear while it still knows the user, who is about to sign out */
export const beforeLogout = (work: () => Promise<unknown>): void => void farewells.push(work)

async function sayFarewell(): Promise<void> {
  const late = new Promise(resolve => setTimeout(resolve, FAREWELL_MS))
  await Promise.race([late, Promise.allSettled(farewells.map(work => work()))])
}

/** The user's own sign-out: the server ends the token too, and this device no longer offers the account. */
export const logout = (): Promise<void> => leave(async () => {
  const { user, token } = useUser()
  await whileLoading('退出登录中...', sayFarewell().then(() => endToken(token)))
  if (user)
    forgetAccount(user.id)
  await remove_user()
})

/**
 * When no answer comes, the account may have ended all the same, and every sign-in with it: a second try is refused for
 * want of one then, or the channel has told of it before.
 */
async function endAccount(): Promise<void> {
  const { token } = useUser()
  try {
    await unregister()
  }
  catch (error) {
    if (!isUnanswered(error))
      throw error
    await unregister().catch((again) => {
      const isOver = useUser().token !== token || refusedWith(again, EXPIRED)
      if (!isOver)
        throw again
    })
  }
}

/** Ends the account itself. With the server's yes everything that this device holds of it goes too. */
export async function cancelAccount(): Promise<void> {
  const { id } = useUser().user!
  await leave(async () => {
    await endAccount()
    forgetAccount(id)
    await remove_user()
  })
  await quietly('database', () => eraseDb(id))
  removeItemsOf(id)
  await quietly('files', clearFiles)
  await quietly('outbox', async () => void await eraseIndexed(outboxOf(id)))
}
