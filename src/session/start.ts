import { watch } from 'vue'
import { missingLists } from '@/data/missingLists'
import { damaged } from '@/db/connection'
import { DatabaseBusy, DatabaseFull } from '@/db/engine'
import { current } from '@/db/session'
import { markDamaged } from '@/db/upkeep/openWhole'
import { onNews } from '@/frame/news'
import { confirm, hint_text, showLoading } from '@/frame/overlays'
import { pages } from '@/frame/stack/stack'
import { onOtherTab, onStorageFull } from '@/platform/storage'
import { forgetAccount, setUserAll } from '@/store/token'
import { useUser } from '@/store/user'
import { freshen, isFilled, loadAccountData } from './accountData'
import { isOpenToAll, RouteGuard } from './guard'
import { endOpenTokens } from './openTokens'
import { inTurn } from './queue'
import { services } from './services'
import { logout, remove_user } from './signOut'
import { state, whileFetching } from './state'

const BEGIN_ANEW = '本地数据一直无法打开。重新建立后，能读取的内容会保留，聊天记录会从服务器恢复。'

function whyClosed(error: unknown): string {
  if (error instanceof DatabaseBusy)
    return 'Mivora已在另一个页面中打开，请先关闭那个页面。'
  return error instanceof DatabaseFull ? '手机存储空间不足，本地数据无法打开，请清理后重试。' : '本地数据暂时无法打开，请重试。'
}

/** What fails so often for no reason that the user could mend may fail for good. */
const MOST_TRIES = 2

/** Opens the stored user's database; offers another try as long as it doesn't open, and then another database. */
async function openStore(): Promise<boolean> {
  const { user } = useUser()
  if (!user)
    return false
  for (let tries = 1; ; tries++) {
    try {
      await inTurn(() => services.openStore(user))
      return true
    }
    catch (error) {
      console.error('database', error)
      state.phase = 'failed'
      const isHopeless = tries > MOST_TRIES && !(error instanceof DatabaseBusy || error instanceof DatabaseFull)
      const [why, confirmText] = isHopeless ? [BEGIN_ANEW, '重新建立'] : [whyClosed(error), '重试']
      if (!await confirm(why, { title: '温馨提示', confirmText, cancelText: '退出登录', firm: true }))
        return false
      if (isHopeless)
        markDamaged(user.id)
    }
  }
}

/** The next start replaces the file, with all that can still be read. */
async function offerMending(): Promise<void> {
  const userId = damaged.value
  if (!userId || userId !== current.value?.userId)
    return
  markDamaged(userId)
  if (await confirm('本机的聊天记录有损坏，重新打开应用后会自动修复。', { title: '温馨提示', confirmText: '立即修复', cancelText: '稍后' }))
    location.reload()
}

const TRY_AGAIN_MS = 10_000

let nextTry: ReturnType<typeof setTimeout> | undefined
let fetching: Promise<void> | undefined

/**
 * Somebody who left in the middle of the first sign-in gets the contacts at the next start.
 * Without a connection the app starts all the same, says that they are missing, and tries until they have come.
 */
function finishFirstSignIn(quiet = true): Promise<void> {
  fetching ??= fetchLists(quiet).finally(() => fetching = undefined)
  return fetching
}

async function fetchLists(quiet: boolean): Promise<void> {
  clearTimeout(nextTry)
  const { user } = useUser()
  const db = current.value
  if (!user || isFilled(user.id) || db?.userId !== user.id)
    return
  // Whoever asks for it hears what came of it, also when a quiet try is on its way.
  const missing = { db, fetch: () => (fetching ?? Promise.resolve()).then(() => finishFirstSignIn(false)) }
  // A try that nobody asked for leaves the way to ask for one where it stands.
  missingLists.value = { ...missing, isComing: !quiet || !missingLists.value }
  try {
    await loadAccountData(user.id, quiet)
    missingLists.value = undefined
  }
  catch (error) {
    console.error('account data', error)
    missingLists.value = { ...missing, isComing: false }
    nextTry = setTimeout(finishFirstSignIn, TRY_AGAIN_MS)
  }
}

/** The same as the button in the settings, whatever the server says: nobody else gets in without a password. */
async function leave(): Promise<void> {
  const { user } = useUser()
  try {
    await logout()
  }
  catch (error) {
    console.error('sign-out', error)
    if (user)
      forgetAccount(user.id)
    await remove_user()
  }
}

/** Brings a stored sign-in back to life, or leads to the welcome page. */
export async function ISLOGIN(): Promise<void> {
  const user = useUser()
  if (!user.token) {
    // Somebody who reloads the registration goes on with it.
    if (isOpenToAll(pages.at(-1)!.url))
      state.phase = 'out'
    else
      await remove_user()
    return
  }
  if (!await openStore())
    return leave()
  if (!isFilled(user.user!.id))
    await finishFirstSignIn().finally(showLoading('初始化本地数据库'))
  // The server may have refused the token meanwhile.
  if (!user.token)
    return
  // The database may have opened only now, after a sign-in that ended with a reload.
  setUserAll({ ...user.user!, token: user.token })
  state.phase = 'ready'
  services.connect()
  whileFetching(services.catchUp()).catch(error => console.error('catch up', error))
}

const TOLD_AGAIN_MS = 60_000
let toldFullAt = -Infinity

/** Says that the storage is full: drafts, and the sign-in itself, would be gone with the next start. */
function tellFull(): void {
  if (performance.now() - toldFullAt < TOLD_AGAIN_MS)
    return
  toldFullAt = performance.now()
  hint_text('存储空间不足，草稿和登录状态可能不会保留')
}

export async function init(): Promise<void> {
  RouteGuard()
  onStorageFull(tellFull)
  for (const occasion of ['networkBack', 'appShow', 'channelStands'] as const)
    onNews(occasion, () => state.phase === 'ready' && finishFirstSignIn())
  for (const occasion of ['appShow', 'channelStands'] as const)
    onNews(occasion, () => state.phase === 'ready' && freshen())
  endOpenTokens()
  onNews('networkBack', endOpenTokens)
  onNews('appShow', endOpenTokens)
  // Another tab has signed out, or somebody else in: what is stored doesn't belong to the user of this one any more.
  onOtherTab('accessToken', () => useUser().token && location.reload())
  watch([damaged, current], offerMending, { immediate: true })
  await ISLOGIN()
}
