import { watch } from 'vue'
import { onMissingPart } from '@/platform/missingParts'
import { getItem, setItem } from '@/store/cache'
import { useUser } from '@/store/user'
import { isAnythingWritten } from './fields/keepWritten'
import { confirm, hint_text } from './overlays'
import { pages } from './stack/stack'

declare module '@/store/cache' {
  interface Stored {
    /** When the app last reloaded itself */
    reloadedAt: number
  }
}

const AFTER_START_MS = 20_000
/** A part that is missing again so soon after a reload won't come with another one. */
const MIN_INTERVAL_MS = 10_000
const LONGEST_WAIT_MS = 5000

/** Set once a part is missing: resolves as soon as a reload would bring it, with whether a new version has replaced it. */
let available: Promise<boolean> | undefined

let isStarting = true
/** The app works. What it loads by itself soon afterwards still belongs to the start. */
export const endStart = () => setTimeout(() => isStarting = false, AFTER_START_MS)

const TEXT_FIELDS = 'textarea, input:not([type=checkbox], [type=radio]), [contenteditable]'
const isAnythingTyped = () => [...document.querySelectorAll<HTMLInputElement>(TEXT_FIELDS)].some(({ value, textContent }) => value ?? textContent)
const wouldLose = () => useUser().onLine || isAnythingWritten() || isAnythingTyped()

function reload(): void {
  setItem('reloadedAt', Date.now())
  location.reload()
}

let isAsking = false
let isDeclined = false

/** Whoever is in a call, or has written something, chooses the moment. */
async function offerReload(isReplaced: boolean): Promise<void> {
  if (isAsking)
    return
  isAsking = true
  const why = isReplaced ? 'Mivora有新版本了，刷新后才能继续打开' : '刚才网络不稳定，刷新后才能继续打开'
  const cost = useUser().onLine ? '。通话会中断' : isAnythingWritten() ? '。已编辑的内容可能不会保留' : ''
  if (await confirm(why + cost, { confirmText: '刷新', cancelText: '稍后' }))
    reload()
  else
    isDeclined = true
  isAsking = false
}

/** The user opened a page that doesn't come. It says so, and has a button to try again. */
function hasOpenedInVain(): boolean {
  const top = pages.at(-1)
  return pages.length > 1 && !top!.ready && !top!.byLink
}

/** The address bar follows a step back a moment later, and the reload opens what stands there. */
const ADDRESS_FOLLOWS_MS = 500

const untilBack = () => new Promise<void>((resolve) => {
  const stop = watch(() => pages.at(-1), () => {
    if (hasOpenedInVain())
      return
    stop()
    setTimeout(resolve, ADDRESS_FOLLOWS_MS)
  })
})

/** Reloads the page once a part that couldn't be loaded can be had: at once during the start, later when the user agrees. */
export function recoverMissingParts(): void {
  onMissingPart(async (soon, isByTap) => {
    available = soon
    if (isByTap && !isStarting)
      hint_text('网络连接失败，请稍后重试')
    const isReplaced = await soon
    if (isStarting && !isReplaced && hasOpenedInVain()) {
      // That page has a button to try again, but the app may lack more than the page, such as its messages.
      await untilBack()
      if (!isStarting)
        return
    }
    const isRepeated = Date.now() - (getItem('reloadedAt') ?? 0) < MIN_INTERVAL_MS
    if (isStarting && !hasOpenedInVain() && !isRepeated && !wouldLose())
      reload()
    else if (isReplaced || (!hasOpenedInVain() && (isByTap || !isDeclined)))
      await offerReload(isReplaced)
  })
}

/** For a page that didn't open: false when there is nothing that a reload would mend. */
export async function reloadForPage(): Promise<boolean> {
  const isReplaced = await Promise.race([available, new Promise<undefined>(resolve => setTimeout(resolve, LONGEST_WAIT_MS))])
  if (isReplaced === undefined)
    return false
  if (wouldLose())
    await offerReload(isReplaced)
  else
    reload()
  return true
}
