import { watch } from 'vue'
import { missingContacts } from '@/data/missingContacts'
import { damagedDatabaseOf } from '@/db/connection'
import { currentDatabase } from '@/db/currentDatabase'
import { DatabaseBusy, DatabaseFull } from '@/db/database'
import { markDatabaseDamaged } from '@/db/upkeep/openOrRepair'
import { onAppEvent } from '@/frame/appEvents'
import { confirm, hint_text, showLoadingMask } from '@/frame/overlays'
import { pages } from '@/frame/stack/stack'
import { onChangeInOtherTab, onStorageFull } from '@/platform/storage'
import { removeSavedAccount, setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { enqueueAccountChange } from './accountQueue'
import { isPublicRoute, RouteGuard } from './guard'
import { sessionServices } from './services'
import { sessionState, showListsAsLoadingDuring, waitUntilSessionReady } from './sessionState'
import { logout, remove_user } from './signOut'
import { fetchAndStoreInitialData, hasStoredContacts, refreshContactsAndGroupsWhenDue } from './syncAccount'
import { retryTokenInvalidations } from './tokenInvalidation'

const REBUILD_MESSAGE = '本地数据一直无法打开。重新建立后，能读取的内容会保留，聊天记录会从服务器恢复。'

function explainError(error: unknown): string {
  if (error instanceof DatabaseBusy)
    return 'Mivora已在另一个页面中打开，请先关闭那个页面。'
  return error instanceof DatabaseFull ? '手机存储空间不足，本地数据无法打开，请清理后重试。' : '本地数据暂时无法打开，请重试。'
}

/** If opening the database fails more often than this, the app offers to rebuild it instead of trying again. */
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
      const [message, confirmText] = shouldRebuild ? [REBUILD_MESSAGE, '重新建立'] : [explainError(error), '重试']
      if (!await confirm(message, { title: '温馨提示', confirmText, cancelText: '退出登录', ignoresBackKey: true, isAboveAllPages: true }))
        return false
      if (shouldRebuild)
        markDatabaseDamaged(user.id)
    }
  }
}

/**
 * When the open database turns out to be damaged, marks it for repair at the next start and offers to restart now. The
 * repair keeps everything that is readable.
 */
async function offerRepair(): Promise<void> {
  const userId = damagedDatabaseOf.value
  if (!userId || userId !== currentDatabase.value?.userId)
    return
  markDatabaseDamaged(userId)
  // While the user is signing in, the page changes, which would cancel the question.
  await waitUntilSessionReady()
  if (currentDatabase.value?.userId === userId && await confirm('本机的聊天记录有损坏，重新打开应用后会自动修复。', { title: '温馨提示', confirmText: '立即修复', cancelText: '稍后' }))
    location.reload()
}

const RETRY_DELAY_MS = 10_000

let retryTimer: ReturnType<typeof setTimeout> | undefined
let currentFetch: Promise<void> | undefined

/**
 * Loads the contacts if this device doesn't have them, for example because the app was closed during the first sign-in
 * or a damaged database was replaced. Retries until they are stored; meanwhile the app shows that they are missing.
 */
function loadMissingContacts(quiet = true): Promise<void> {
  currentFetch ??= fetchContacts(quiet).finally(() => currentFetch = undefined)
  return currentFetch
}

async function fetchContacts(quiet: boolean): Promise<void> {
  clearTimeout(retryTimer)
  const { user } = useUser()
  const db = currentDatabase.value
  if (!user || hasStoredContacts(user.id) || db?.userId !== user.id)
    return
  // For the retry button: waits until a background attempt has ended, then starts another one that shows its error.
  const missing = { db, fetch: () => (currentFetch ?? Promise.resolve()).then(() => loadMissingContacts(false)) }
  // Retries in the background keep the retry button visible instead of showing that the contacts are loading.
  missingContacts.value = { ...missing, isLoading: !quiet || !missingContacts.value }
  try {
    await fetchAndStoreInitialData(user.id, quiet)
    missingContacts.value = undefined
  }
  catch (error) {
    console.error('account data', error)
    missingContacts.value = { ...missing, isLoading: false }
    retryTimer = setTimeout(loadMissingContacts, RETRY_DELAY_MS)
  }
}

/**
 * Signs out a user whose database couldn't be opened. If the server refuses to invalidate the token, signs out on this
 * device only: without its database, the app is useless.
 */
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

/**
 * At the start, restores the saved sign-in: opens the database and connects. Without a saved sign-in, opens the welcome
 * page.
 */
export async function ISLOGIN(): Promise<void> {
  const user = useUser()
  if (!user.token) {
    // Some pages, such as registration, need no sign-in: after a reload, the user continues there.
    if (isPublicRoute(pages.at(-1)!.url))
      sessionState.phase = 'out'
    else
      await remove_user()
    return
  }
  if (!await openStore())
    return forceSignOut()
  if (!hasStoredContacts(user.user!.id))
    await loadMissingContacts().finally(showLoadingMask('初始化本地数据库'))
  // While the contacts were loading, the server may have rejected the token: waits for the sign-out that follows.
  await enqueueAccountChange(async () => {})
  if (!user.token)
    return
  // Adds the account to the saved ones, in case the sign-in was interrupted by a reload before it could do so.
  setUserAll({ ...user.user!, token: user.token })
  sessionState.phase = 'ready'
  sessionServices.connect()
  showListsAsLoadingDuring(sessionServices.catchUp()).catch(error => console.error('catch up', error))
}

const WARNING_INTERVAL_MS = 60_000
let lastWarningAt = -Infinity

/** Warns that the storage is full, so that drafts and the sign-in may be lost; at most once a minute. */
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
    onAppEvent(event, () => sessionState.phase === 'ready' && refreshContactsAndGroupsWhenDue())
  retryTokenInvalidations()
  onAppEvent('networkBack', retryTokenInvalidations)
  onAppEvent('appShow', retryTokenInvalidations)
  // Another browser tab has signed in or out, so the user of this tab no longer matches the stored data.
  onChangeInOtherTab('accessToken', () => useUser().token && location.reload())
  watch([damagedDatabaseOf, currentDatabase], offerRepair, { immediate: true })
  await ISLOGIN()
}
