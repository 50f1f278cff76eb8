import { reactive, shallowReactive } from 'vue'
import { topPage } from './stack/stack'

/** Hints, toasts, dialogs, action sheets and the loading mask, which cover all pages */
export type HintType = 'success' | 'failed'

const HINT_MS = 2000
const TOAST_MS = 1500

export interface Dialog {
  title: string
  content: string
  confirmText: string
  /** If empty, the dialog has only one button. */
  cancelText: string
  gold?: boolean
  danger?: boolean
  ignoresBackKey?: boolean
  key: symbol
  /** Opened right after another dialog, so that a double tap on the first one must not confirm this one */
  isFollowUp: boolean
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
export interface LoadingTask {
  text: string
  /** The progress from 0 to 1, if known */
  progress?: number
  /** Called when the user cancels by going back. */
  cancel?: () => void
}

/** Running tasks that mask the app. The latest one's text is shown; the mask disappears with the last. */
export const loadingTasks = shallowReactive<LoadingTask[]>([])

function removeFrom<T>(list: T[], item: T): void {
  const place = list.indexOf(item)
  if (place >= 0)
    list.splice(place, 1)
}

let hintTimer: ReturnType<typeof setTimeout> | undefined

/** Shows a short message at the top. A second message replaces the first one and restarts the timer. */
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
  /** The confirm button leads to a membership offer. */
  gold?: boolean
  /** The confirm button deletes something permanently. */
  danger?: boolean
  /** The cancel button is destructive, so the back key must not trigger it. */
  ignoresBackKey?: boolean
  /** Closes the dialog automatically, because the question is obsolete. */
  until?: Promise<unknown>
}

const DOUBLE_TAP_MS = 400
let lastClosedAt = -Infinity

/** Asks a question and returns whether the user has confirmed it. Further dialogs wait for the first one. */
export function confirm(content: string, { until, ...options }: DialogOptions = {}): Promise<boolean> {
  return new Promise((resolve) => {
    const dialog: Dialog = {
      title: '',
      confirmText: '确定',
      cancelText: '取消',
      ...options,
      content,
      key: Symbol('dialog'),
      isFollowUp: dialogs.length > 0 || performance.now() - lastClosedAt < DOUBLE_TAP_MS,
      close(confirmed) {
        lastClosedAt = performance.now()
        removeFrom(dialogs, dialog)
        resolve(confirmed)
      },
    }
    dialogs.push(dialog)
    until?.then(() => dialogs.includes(dialog) && dialog.close(false))
  })
}

/** Shows a message in a dialog with one button. */
export function showAlert(content: string, options: DialogOptions = {}): Promise<boolean> {
  return confirm(content, { cancelText: '', ...options })
}

/** Shows an action sheet and returns the index of the chosen action, or undefined. */
export function showActionSheet(actions: (string | SheetAction)[], title?: string): Promise<number | undefined> {
  return new Promise((resolve) => {
    const sheet: ActionSheet = {
      title,
      actions: actions.map(action => typeof action === 'string' ? { text: action } : action),
      close(chosen) {
        removeFrom(sheets, sheet)
        resolve(chosen)
      },
    }
    sheets.push(sheet)
  })
}

/** Masks the app until the returned function is called. The user can't cancel it. */
export function showLoading(text = '加载中'): () => void {
  const task = { text }
  loadingTasks.push(task)
  return () => removeFrom(loadingTasks, task)
}

async function runMasked<T>(task: LoadingTask, work: Promise<T>): Promise<T> {
  loadingTasks.push(task)
  try {
    return await work
  }
  finally {
    removeFrom(loadingTasks, task)
  }
}

/** Masks the app and shows the progress while `work` runs. Going back aborts it. */
export function withProgressMask<T>(text: string, work: (onProgress: (share: number) => void, signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  const task = shallowReactive<LoadingTask>({ text, progress: 0, cancel: () => controller.abort() })
  return runMasked(task, work(share => task.progress = share, controller.signal))
}

/** Masks the app while `work` runs. Going back removes the mask, but `work` continues. */
export function withLoadingMask<T>(text: string, work: Promise<T>): Promise<T> {
  const page = topPage()
  const task: LoadingTask = { text, cancel() {
    removeFrom(loadingTasks, task)
    if (page)
      page.cancelledWaits++
  } }
  return runMasked(task, work)
}

/** Dismisses open questions when another page opens, because they wouldn't make sense there. */
export function dismissQuestions(): void {
  for (const sheet of [...sheets])
    sheet.close(undefined)
  for (const dialog of dialogs.filter(({ cancelText, ignoresBackKey }) => cancelText && !ignoresBackKey))
    dialog.close(false)
}

/** Closes the topmost sheet or dialog, or cancels a loading task. Returns false if there was none. */
export function closeTopOverlay(): boolean {
  const wasLoading = loadingTasks.length > 0
  const sheet = sheets.at(-1)
  const dialog = dialogs[0]
  if (sheet)
    sheet.close(undefined)
  else if (dialog)
    dialog.cancelText && !dialog.ignoresBackKey && dialog.close(false)
  else
    loadingTasks.at(-1)?.cancel?.()
  return !!sheet || !!dialog || wasLoading
}
