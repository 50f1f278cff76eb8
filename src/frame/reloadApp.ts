import type { OpenPage } from './stack/stack'
import { watch } from 'vue'
import { onMissingScript } from '@/platform/missingScripts'
import { getItem, setItem } from '@/store/cache'
import { sendingMessages } from '@/store/sendingMessages'
import { useUser } from '@/store/user'
import { isAnyInputUnsaved } from './fields/unsavedInput'
import { confirm, hint_text } from './overlays'
import { pages, topPage } from './stack/stack'

declare module '@/store/cache' {
  interface StoredValues {
    /** Time at which the app last reloaded itself because of missing scripts */
    reloadedAt: number
  }
}

const START_DURATION_MS = 20_000
/**
 * If a script is missing again within this time after a reload, the app doesn't reload by itself once more, because
 * that hasn't helped.
 */
const MIN_INTERVAL_MS = 10_000
const TIMEOUT_MS = 5000

/**
 * Resolves when reloading the app would load the missing scripts: true if a new version was released, false if the
 * scripts are available again. Undefined as long as no script was missing.
 */
let available: Promise<boolean> | undefined

let isStarting = true
/**
 * From 20 seconds after this call, `reloadWhenScriptsMissing` no longer reloads the app without asking the user. Until
 * then it may, because the app still loads scripts in the background.
 */
export const disableAutoReloadLater = () => setTimeout(() => isStarting = false, START_DURATION_MS)

const TEXT_FIELDS = 'textarea, input:not([type=checkbox], [type=radio]), [contenteditable]'
const isAnythingTyped = () => [...document.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)].some(({ value, textContent }) => value ?? textContent)
const wouldInterruptUser = () => useUser().onLine || isAnyInputUnsaved() || isAnythingTyped()

const SENDING_CHECK_INTERVAL_MS = 200
/** Sending a large video takes longer. A reload after it would surprise the user, who is doing something else by then. */
const MAX_SENDING_WAIT_MS = 10_000

/**
 * Waits a moment for messages that are being sent, because a reload would interrupt them. Returns whether the app can
 * then reload without asking the user.
 */
async function waitUntilSafeToReload(): Promise<boolean> {
  const deadline = performance.now() + MAX_SENDING_WAIT_MS
  while (sendingMessages.size && !wouldInterruptUser() && performance.now() < deadline)
    await new Promise(resolve => setTimeout(resolve, SENDING_CHECK_INTERVAL_MS))
  return !sendingMessages.size && !wouldInterruptUser()
}

function reload(): void {
  setItem('reloadedAt', Date.now())
  location.reload()
}

/** The pages on which the question is open; one may be covered by another page that needs the reload, too. */
const askingPages = new Set<OpenPage>()
let isDeclined = false

/** Names what a reload would interrupt or lose. */
function describeConsequence(): string {
  if (useUser().onLine)
    return '。通话会中断'
  if (sendingMessages.size)
    return '。正在发送的消息会中断'
  return isAnyInputUnsaved() ? '。已编辑的内容可能不会保留' : ''
}

/** Asks the user whether to reload the app. */
async function offerReload(hasNewVersion: boolean): Promise<void> {
  const page = topPage()!
  if (askingPages.has(page))
    return
  askingPages.add(page)
  const reason = hasNewVersion ? 'Mivora有新版本了，刷新后才能继续打开' : '刚才网络不稳定，刷新后才能继续打开'
  if (await confirm(reason + describeConsequence(), { confirmText: '刷新', cancelText: '稍后' }))
    reload()
  else
    isDeclined = true
  askingPages.delete(page)
}

/**
 * Whether the user has opened a page that couldn't be loaded. That page shows its own retry button, so the user needn't
 * be asked about reloading.
 */
function hasPageFailedToOpen(): boolean {
  const top = pages.at(-1)
  return pages.length > 1 && !top!.ready && !top!.byLink
}

/**
 * How long to wait with reloading after the user has gone back. Reloading opens the page in the address bar, which is
 * updated a moment later.
 */
const ADDRESS_BAR_DELAY_MS = 500

const waitUntilBack = () => new Promise<void>((resolve) => {
  const stop = watch(() => pages.at(-1), () => {
    if (hasPageFailedToOpen())
      return
    stop()
    setTimeout(resolve, ADDRESS_BAR_DELAY_MS)
  })
})

/** Waits until no call, meeting, live broadcast or live seat uses the device. */
async function waitUntilNotInCall(): Promise<void> {
  while (useUser().onLine)
    await new Promise(resolve => watch(() => useUser().onLine, resolve, { once: true }))
}

/**
 * Reloads the app when scripts that couldn't be loaded are available: without asking right after the start, later only
 * if the user agrees.
 */
export function reloadWhenScriptsMissing(): void {
  onMissingScript(async (availability, isByTap) => {
    available = availability
    const isTapInCall = isByTap && !!useUser().onLine
    if (isByTap && !isStarting)
      hint_text('网络连接失败，请稍后重试')
    const hasNewVersion = await availability
    if (isStarting && !hasNewVersion && hasPageFailedToOpen()) {
      // The page that couldn't be loaded has a retry button, but other scripts may be missing, too, such as the
      // messaging: reload when the user has left the page.
      await waitUntilBack()
      if (!isStarting)
        return
    }
    // Doesn't interrupt a call with a question about something that the user hasn't tapped during that call.
    if (!isTapInCall)
      await waitUntilNotInCall()
    const isRepeated = Date.now() - (getItem('reloadedAt') ?? 0) < MIN_INTERVAL_MS
    if (isStarting && !hasPageFailedToOpen() && !isRepeated && await waitUntilSafeToReload())
      reload()
    else if (hasNewVersion || (!hasPageFailedToOpen() && (isByTap || !isDeclined)))
      await offerReload(hasNewVersion)
  })
}

/**
 * Reloads the app because a page's script couldn't be loaded, but asks first if a call or unsaved input would be lost.
 * Returns false if reloading wouldn't help, so that the caller can load the page again.
 */
export async function reloadAppIfHelpful(): Promise<boolean> {
  const hasNewVersion = await Promise.race([available, new Promise<undefined>(resolve => setTimeout(resolve, TIMEOUT_MS))])
  if (hasNewVersion === undefined)
    return false
  if (await waitUntilSafeToReload())
    reload()
  else
    await offerReload(hasNewVersion)
  return true
}
