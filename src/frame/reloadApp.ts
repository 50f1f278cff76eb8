import { watch } from 'vue'
import { onMissingScript } from '@/platform/missingScripts'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { hasUnsavedInput } from './fields/confirmLeaving'
import { confirm, hint_text } from './overlays'
import { pages } from './stack/stack'

declare module '@/store/cache' {
  interface StoredValues {
    /** When the app last reloaded itself */
    reloadedAt: number
  }
}

const START_DURATION_MS = 20_000
/** If a script is missing again this soon after reloading, another reload won't help. */
const MIN_INTERVAL_MS = 10_000
const TIMEOUT_MS = 5000

/** Set when a script couldn't be loaded. Resolves once reloading would help, with whether a new version was released. */
let available: Promise<boolean> | undefined

let isStarting = true
/**
 * Ends the start phase, during which the app may reload without asking. Delayed, because the app still loads scripts in
 * the background.
 */
export const endStartPhase = () => setTimeout(() => isStarting = false, START_DURATION_MS)

const TEXT_FIELDS = 'textarea, input:not([type=checkbox], [type=radio]), [contenteditable]'
const isAnythingTyped = () => [...document.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)].some(({ value, textContent }) => value ?? textContent)
const wouldLose = () => useUser().onLine || hasUnsavedInput() || isAnythingTyped()

function reload(): void {
  setItem('reloadedAt', Date.now())
  location.reload()
}

let isAsking = false
let isDeclined = false

/** Asks before reloading, because the user may be in a call or have unsaved input. */
async function offerReload(isReplaced: boolean): Promise<void> {
  if (isAsking)
    return
  isAsking = true
  const why = isReplaced ? 'Mivora有新版本了，刷新后才能继续打开' : '刚才网络不稳定，刷新后才能继续打开'
  const cost = useUser().onLine ? '。通话会中断' : hasUnsavedInput() ? '。已编辑的内容可能不会保留' : ''
  if (await confirm(why + cost, { confirmText: '刷新', cancelText: '稍后' }))
    reload()
  else
    isDeclined = true
  isAsking = false
}

/** Whether the user has opened a page that couldn't be loaded. That page has its own retry button. */
function hasPageFailedToOpen(): boolean {
  const top = pages.at(-1)
  return pages.length > 1 && !top!.ready && !top!.byLink
}

/** After going back, the address bar is updated a moment later. Reloading opens the page in the address bar. */
const ADDRESS_BAR_DELAY_MS = 500

const waitUntilBack = () => new Promise<void>((resolve) => {
  const stop = watch(() => pages.at(-1), () => {
    if (hasPageFailedToOpen())
      return
    stop()
    setTimeout(resolve, ADDRESS_BAR_DELAY_MS)
  })
})

/** Reloads the app when missing scripts are available again: automatically during the start, later with the user's consent. */
export function reloadWhenScriptsMissing(): void {
  onMissingScript(async (availability, isByTap) => {
    available = availability
    if (isByTap && !isStarting)
      hint_text('网络连接失败，请稍后重试')
    const isReplaced = await availability
    if (isStarting && !isReplaced && hasPageFailedToOpen()) {
      // That page has a button to try again, but the app may lack more than the page, such as its messages.
      await waitUntilBack()
      if (!isStarting)
        return
    }
    const isRepeated = Date.now() - (getItem('reloadedAt') ?? 0) < MIN_INTERVAL_MS
    if (isStarting && !hasPageFailedToOpen() && !isRepeated && !wouldLose())
      reload()
    else if (isReplaced || (!hasPageFailedToOpen() && (isByTap || !isDeclined)))
      await offerReload(isReplaced)
  })
}

/** Reloads the app because a page couldn't be opened. Returns false if reloading wouldn't help. */
export async function reloadForPage(): Promise<boolean> {
  const isReplaced = await Promise.race([available, new Promise<undefined>(resolve => setTimeout(resolve, TIMEOUT_MS))])
  if (isReplaced === undefined)
    return false
  if (wouldLose())
    await offerReload(isReplaced)
  else
    reload()
  return true
}
