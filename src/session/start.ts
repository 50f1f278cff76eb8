import { watch } from 'vue'
import { missingContacts } from '@/data/missingContacts'
import { damagedDatabaseOf } from '@/db/connection'
import { currentDatabase } from '@/db/currentDatabase'
import { DatabaseBusy, DatabaseFull } from '@/db/database'
import { markDamaged } from '@/db/upkeep/openOrRepair'
import { onAppEvent } from '@/frame/appEvents'
import { confirm, hint_text, showLoading } from '@/frame/overlays'
import { pages } from '@/frame/stack/stack'
import { onChangeInOtherTab, onStorageFull } from '@/platform/storage'
import { removeSavedAccount, setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { endPendingTokens } from './endTokens'
import { isPublicRoute, RouteGuard } from './guard'
import { sessionServices } from './services'
import { sessionState, showAsFetching } from './sessionState'
import { logout, remove_user } from './signOut'
import { hasAccountData, loadAccountDataOnce, refreshAccount } from './syncAccount'

const REBUILD_DATABASE = '本地数据一直无法打开。重新建立后，能读取的内容会保留，聊天记录会从服务器恢复。'

function explainError(error: unknown): string {
  if (error instanceof DatabaseBusy)
    return 'Mivora已在另一个页面中打开，请先关闭那个页面。'
  return error instanceof DatabaseFull ? '手机存储空间不足，本地数据无法打开，请清理后重试。' : '本地数据暂时无法打开，请重试。'
}

/** After this many failures the user is offered to rebuild the database. */
const MAX_ATTEMPTS = 2

/**
 * Opens the user's database. If that fails, offers to retry, and later to rebuild it. Returns false if the user signs
 * out instead.
 */
async function openStore(): Promise<boolean> {
  const { user } = useUser()
  if (!user)
    return false
  for (let tries = 1; ; tries++) {
    try {
      await enqueueAccountChange(() => sessionServices.openStore(user))
      return true
    }
    catch (error) {
      console.error('database', error)
      sessionState.phase = 'failed'
      const shouldRebuild = tries > MAX_ATTEMPTS && !(error instanceof DatabaseBusy || error instanceof DatabaseFull)
      const [why, confirmText] = shouldRebuild ? [REBUILD_DATABASE, '重新建立'] : [explainError(error), '重试']
      if (!await confirm(why, { title: '温馨提示', confirmText, cancelText: '退出登录', ignoresBackKey: true }))
        return false
      if (shouldRebuild)
        markDamaged(user.id)
    }
  }
}

/** Offers to repair a damaged database by restarting; everything readable is kept. */
async function offerRepair(): Promise<void> {
  const userId = damagedDatabaseOf.value
  if (!userId || userId !== currentDatabase.value?.userId)
    return
  markDamaged(userId)
  if (await confirm('本机的聊天记录有损坏，重新打开应用后会自动修复。', { title: '温馨提示', confirmText: '立即修复', cancelText: '稍后' }))
    location.reload()
}

const RETRY_DELAY_MS = 10_000

let retryTimer: ReturnType<typeof setTimeout> | undefined
let currentFetch: Promise<void> | undefined

/**
 * Loads the contacts if the app was closed during the first sign-in. Retries until they are stored; meanwhile the app
 * shows that they are missing.
 */
function loadMissingContacts(quiet = true): Promise<void> {
  currentFetch ??= fetchContacts(quiet).finally(() => currentFetch = undefined)
  return currentFetch
}

async function fetchContacts(quiet: boolean): Promise<void> {
  clearTimeout(retryTimer)
  const { user } = useUser()
  const db = currentDatabase.value
  if (!user || hasAccountData(user.id) || db?.userId !== user.id)
    return
  // A manual retry waits for a background attempt, then reports its own result.
  const missing = { db, fetch: () => (currentFetch ?? Promise.resolve()).then(() => loadMissingContacts(false)) }
  // A background attempt must not hide the retry button.
  missingContacts.value = { ...missing, isLoading: !quiet || !missingContacts.value }
  try {
    await loadAccountDataOnce(user.id, quiet)
    missingContacts.value = undefined
  }
  catch (error) {
    console.error('account data', error)
    missingContacts.value = { ...missing, isLoading: false }
    retryTimer = setTimeout(loadMissingContacts, RETRY_DELAY_MS)
  }
}

/** Signs out even if the server can't be reached, because the database didn't open. */
async function forceSignOut(): Promise<void> {
  const { user } = useUser()
  try {
    await logout()
  }
  catch (error) {
    console.error('sign-out', error)
    if (user)
      removeSavedAccount(user.id)
    await remove_user()
  }
}

/** Restores the saved sign-in, or opens the welcome page. */
export async function ISLOGIN(): Promise<void> {
  const user = useUser()
  if (!user.token) {
    // Reloading the registration page continues there.
    if (isPublicRoute(pages.at(-1)!.url))
      sessionState.phase = 'out'
    else
      await remove_user()
    return
  }
  if (!await openStore())
    return forceSignOut()
  if (!hasAccountData(user.user!.id))
    await loadMissingContacts().finally(showLoading('初始化本地数据库'))
  // The server may have rejected the token meanwhile.
  if (!user.token)
    return
  // Needed after a sign-in that ended with a reload because the database didn't open.
  setUserAll({ ...user.user!, token: user.token })
  sessionState.phase = 'ready'
  sessionServices.connect()
  showAsFetching(sessionServices.catchUp()).catch(error => console.error('catch up', error))
}

const WARNING_INTERVAL_MS = 60_000
let lastWarningAt = -Infinity

/** Warns that drafts and the sign-in can't be saved. */
function warnStorageFull(): void {
  if (performance.now() - lastWarningAt < WARNING_INTERVAL_MS)
    return
  lastWarningAt = performance.now()
  hint_text('存储空间不足，草稿和登录状态可能不会保留')
}

export async function init(): Promise<void> {
  RouteGuard()
  onStorageFull(warnStorageFull)
  for (const event of ['networkBack', 'appShow', 'channelConnected'] as const)
    onAppEvent(event, () => sessionState.phase === 'ready' && loadMissingContacts())
  for (const event of ['appShow', 'channelConnected'] as const)
    onAppEvent(event, () => sessionState.phase === 'ready' && refreshAccount())
  endPendingTokens()
  onAppEvent('networkBack', endPendingTokens)
  onAppEvent('appShow', endPendingTokens)
  // Another tab has changed the account, so this tab's user no longer matches the stored data.
  onChangeInOtherTab('accessToken', () => useUser().token && location.reload())
  watch([damagedDatabaseOf, currentDatabase], offerRepair, { immediate: true })
  await ISLOGIN()
}
