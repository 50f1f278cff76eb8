import { reactive, shallowReactive } from 'vue'
import { topPage } from './stack/stack'

export type HintType = 'success' | 'failed'

const HINT_MS = 2000
const TOAST_MS = 1500

export interface Dialog {
  title: string
  content: string
  confirmText: string
  /** Label of the cancel button. If it is empty, the dialog has only the confirm button. */
  cancelText: string
  gold?: boolean
  danger?: boolean
  ignoresBackKey?: boolean
  key: symbol
  /**
   * Whether the dialog was opened right after another one. Its buttons then react after a moment, so that a double tap
   * in the first dialog doesn't answer this one.
   */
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
  /** The task's progress from 0 to 1, if known */
  progress?: number
  /**
   * Called when the user goes back or taps the mask's cancel button. Without this function the mask can't be cancelled.
   */
  cancel?: () => void
}

/**
 * Running tasks that mask the app. The mask shows the text of the latest task and disappears when the last one ends.
 */
export const loadingTasks = shallowReactive<LoadingTask[]>([])

function removeFrom<T>(list: T[], item: T): void {
  const index = list.indexOf(item)
  if (index >= 0)
    list.splice(index, 1)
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
  /** Makes the confirm button gold, because it leads to an offer for a membership. */
  gold?: boolean
  /** Makes the confirm button red, because confirming deletes, discards or ends something. */
  danger?: boolean
  /**
   * Prevents the back key from cancelling the dialog, because its cancel button has consequences, such as signing out.
   */
  ignoresBackKey?: boolean
  /** When this promise resolves, the question is obsolete: closes the dialog as if cancelled. */
  until?: Promise<unknown>
}

const DOUBLE_TAP_MS = 400
let lastClosedAt = -Infinity

/**
 * Asks a question in a dialog and returns whether the user has confirmed it. While another dialog is open, the new one
 * waits.
 */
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

/** Shows an action sheet and returns the index of the chosen action, or undefined if the user cancels. */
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

/** Masks the app until the returned function is called. The user can't cancel the mask. */
export function showLoadingMask(text = '加载中'): () => void {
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

/** Masks the app and shows the progress while `work` runs. Going back aborts the signal that `work` receives. */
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

/**
 * Closes action sheets and questions as if cancelled, for example when a call opens over them. Dialogs stay open if
 * they only inform the user or ignore the back key.
 */
export function dismissQuestions(): void {
  for (const sheet of [...sheets])
    sheet.close(undefined)
  for (const dialog of dialogs.filter(({ cancelText, ignoresBackKey }) => cancelText && !ignoresBackKey))
    dialog.close(false)
}

/**
 * Handles the back key while something covers the pages: closes the top sheet or dialog, or cancels the loading task.
 * Returns false if nothing covers them; true also if the dialog or task can't be cancelled.
 */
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
