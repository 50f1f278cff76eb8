import { reactive, shallowReactive } from 'vue'
import { topPage } from './stack/stack'

/** Hint strip, toast, dialog, action sheet and loading mask: each stands once, above all pages. */
export type HintType = 'success' | 'failed'

const HINT_MS = 2000
const TOAST_MS = 1500

export interface Dialog {
  title: string
  content: string
  confirmText: string
  /** Empty: the dialog has one button. */
  cancelText: string
  gold?: boolean
  danger?: boolean
  firm?: boolean
  key: symbol
  /** It comes where another one has just been: the second tap on that one isn't meant for it. */
  follows: boolean
  close: (confirmed: boolean) => void
}

export interface SheetAction {
  text: string
  danger?: boolean
}

export interface ActionSheet {
  title?: string
  actions: SheetAction[]
  close: (chosen: number | undefined) => void
}

export const overlays = reactive({
  hint: { show: false, text: '', type: 'failed' as HintType },
  toast: { show: false, text: '', icon: undefined as 'success' | undefined },
})
export const dialogs = shallowReactive<Dialog[]>([])
export const sheets = shallowReactive<ActionSheet[]>([])
export interface Busy {
  text: string
  /** From 0 to 1, when it is known how far the work has come */
  share?: number
  /** Whoever doesn't want to wait any longer goes back. */
  end?: () => void
}

/** What the app is busy with; the mask shows the newest and goes with the last. */
export const busy = shallowReactive<Busy[]>([])

function take<T>(list: T[], item: T): void {
  const place = list.indexOf(item)
  if (place >= 0)
    list.splice(place, 1)
}

let hintTimer: ReturnType<typeof setTimeout> | undefined

/** A short notice at the top. A second one takes the first one's place, and has time to be read. */
export function hint_text(text: string, type: HintType = 'failed'): void {
  clearTimeout(hintTimer)
  Object.assign(overlays.hint, { show: true, text, type })
  hintTimer = setTimeout(() => overlays.hint.show = false, HINT_MS)
}

let toastTimer: ReturnType<typeof setTimeout> | undefined

export function toast(text: string, icon?: 'success'): void {
  clearTimeout(toastTimer)
  Object.assign(overlays.toast, { show: true, text, icon })
  toastTimer = setTimeout(() => overlays.toast.show = false, TOAST_MS)
}

export interface DialogOptions {
  title?: string
  confirmText?: string
  cancelText?: string
  /** The confirm button leads to a membership. */
  gold?: boolean
  /** The confirm button takes something away for good. */
  danger?: boolean
  /** The cancel button takes something away for good: the back key must not count as a tap on it. */
  firm?: boolean
  /** It closes by itself then: what it says isn't true any more. */
  until?: Promise<unknown>
}

const DOUBLE_TAP_MS = 400
let answeredAt = -Infinity

/** Answers whether the user agreed. A second dialog waits for the first. */
export function confirm(content: string, { until, ...options }: DialogOptions = {}): Promise<boolean> {
  return new Promise((resolve) => {
    const dialog: Dialog = {
      title: '',
      confirmText: '确定',
      cancelText: '取消',
      ...options,
      content,
      key: Symbol('dialog'),
      follows: dialogs.length > 0 || performance.now() - answeredAt < DOUBLE_TAP_MS,
      close(confirmed) {
        answeredAt = performance.now()
        take(dialogs, dialog)
        resolve(confirmed)
      },
    }
    dialogs.push(dialog)
    until?.then(() => dialogs.includes(dialog) && dialog.close(false))
  })
}

/** A dialog with one button. */
export function tell(content: string, options: DialogOptions = {}): Promise<boolean> {
  return confirm(content, { cancelText: '', ...options })
}

/** Answers the place of the chosen action, or nothing. */
export function chooseAction(actions: (string | SheetAction)[], title?: string): Promise<number | undefined> {
  return new Promise((resolve) => {
    const sheet: ActionSheet = {
      title,
      actions: actions.map(action => typeof action === 'string' ? { text: action } : action),
      close(chosen) {
        take(sheets, sheet)
        resolve(chosen)
      },
    }
    sheets.push(sheet)
  })
}

/** Masks the app until the returned function is called; nobody gets past it. */
export function showLoading(text = '加载中'): () => void {
  const owner = { text }
  busy.push(owner)
  return () => take(busy, owner)
}

async function mask<T>(owner: Busy, work: Promise<T>): Promise<T> {
  busy.push(owner)
  try {
    return await work
  }
  finally {
    take(busy, owner)
  }
}

/** Masks the app while the work runs and shows how far it has come. The step back breaks it off. */
export function whileProgressing<T>(text: string, work: (tell: (share: number) => void, signal: AbortSignal) => Promise<T>): Promise<T> {
  const breaker = new AbortController()
  const owner = shallowReactive<Busy>({ text, share: 0, end: () => breaker.abort() })
  return mask(owner, work(share => owner.share = share, breaker.signal))
}

/** Masks the app while the work runs. The step back ends the wait, the work goes on. */
export function whileLoading<T>(text: string, work: Promise<T>): Promise<T> {
  const page = topPage()
  const owner: Busy = { text, end() {
    take(busy, owner)
    if (page)
      page.endedWaits++
  } }
  return mask(owner, work)
}

/** Above another page nobody would know what a question is about: it counts as turned down. */
export function dropQuestions(): void {
  for (const sheet of [...sheets])
    sheet.close(undefined)
  for (const dialog of dialogs.filter(({ cancelText, firm }) => cancelText && !firm))
    dialog.close(false)
}

/** The back key closes a sheet or a dialog, or ends a wait, before it closes a page. */
export function closeTopOverlay(): boolean {
  const waits = busy.length > 0
  const sheet = sheets.at(-1)
  const dialog = dialogs[0]
  if (sheet)
    sheet.close(undefined)
  else if (dialog)
    dialog.cancelText && !dialog.firm && dialog.close(false)
  else
    busy.at(-1)?.end?.()
  return !!sheet || !!dialog || waits
}
