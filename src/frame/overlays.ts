import type { OpenPage } from './stack/stack'
import { computed, reactive, shallowReactive, watch } from 'vue'
import { activePage, topPage } from './stack/stack'

export type HintType = 'success' | 'failed'

const HINT_MS = 2000
const TOAST_MS = 1500

/**
 * A question, sheet or mask. It belongs to the page that was on top when it opened: it is shown only while that page is
 * on top, and ends when that page closes.
 */
interface PageOverlay {
  /** Undefined for what the user has to see whatever page is open */
  page?: OpenPage
}

interface Question extends PageOverlay {
  /**
   * Whether the question appears where the user may be tapping already: right after another one, or when a page above it
   * closes. Its buttons then react after a moment, so that this tap doesn't answer it.
   */
  isFollowUp: boolean
  cancel: () => void
}

export interface Dialog extends Question {
  title: string
  content: string
  confirmText: string
  /** Label of the cancel button. If it is empty, the dialog has only the confirm button. */
  cancelText: string
  gold?: boolean
  danger?: boolean
  ignoresBackKey?: boolean
  key: symbol
  close: (confirmed: boolean) => void
}

export interface SheetAction {
  text: string
  danger?: boolean
}

export interface ActionSheet extends Question {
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
export interface LoadingTask extends PageOverlay {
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

const isShown = ({ page }: PageOverlay) => !page || page === activePage()
export const shownDialog = computed(() => dialogs.find(isShown))
export const shownSheet = computed(() => sheets.findLast(isShown))
export const shownTask = computed(() => loadingTasks.findLast(isShown))

watch(topPage, () => [...dialogs, ...sheets].forEach(question => question.isFollowUp = true), { flush: 'sync' })

function removeFrom<T>(list: T[], item: T): void {
  const index = list.indexOf(item)
  if (index >= 0)
    list.splice(index, 1)
}

function addQuestion<T extends Question>(list: T[], question: T): void {
  list.push(question)
  question.page?.hooks.unload.add(question.cancel)
}

function removeQuestion<T extends Question>(list: T[], question: T): void {
  removeFrom(list, question)
  question.page?.hooks.unload.delete(question.cancel)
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
  /** Shows the dialog above whatever page opens, and keeps it when the current one closes. */
  isAboveAllPages?: boolean
  /** When this promise resolves, the question is obsolete: closes the dialog as if cancelled. */
  until?: Promise<unknown>
}

const DOUBLE_TAP_MS = 400
let lastClosedAt = -Infinity

/**
 * Asks a question in a dialog and returns whether the user has confirmed it; false also if the page that is open now
 * closes. While another dialog is open, the new one waits. After a wait, first make sure that the right page is on top,
 * with `createStillOnPageCheck` or `page.waitUntilOnTop`.
 */
export function confirm(content: string, { until, isAboveAllPages, ...options }: DialogOptions = {}): Promise<boolean> {
  return new Promise((resolve) => {
    const dialog: Dialog = {
      title: '',
      confirmText: '确定',
      cancelText: '取消',
      ...options,
      page: isAboveAllPages ? undefined : topPage(),
      content,
      key: Symbol('dialog'),
      isFollowUp: !!shownDialog.value || performance.now() - lastClosedAt < DOUBLE_TAP_MS,
      close(confirmed) {
        lastClosedAt = performance.now()
        removeQuestion(dialogs, dialog)
        resolve(confirmed)
      },
      cancel: () => dialog.close(false),
    }
    addQuestion(dialogs, dialog)
    until?.then(() => dialogs.includes(dialog) && dialog.cancel())
  })
}

/** Shows a message in a dialog with one button, above all pages. */
export function showAlert(content: string, options: DialogOptions = {}): Promise<boolean> {
  return confirm(content, { cancelText: '', isAboveAllPages: true, ...options })
}

/**
 * Shows an action sheet and returns the index of the chosen action, or undefined if the user cancels or the page
 * closes.
 */
export function showActionSheet(actions: (string | SheetAction)[], title?: string): Promise<number | undefined> {
  return new Promise((resolve) => {
    const sheet: ActionSheet = {
      page: topPage(),
      isFollowUp: false,
      title,
      actions: actions.map(action => typeof action === 'string' ? { text: action } : action),
      close(chosen) {
        removeQuestion(sheets, sheet)
        resolve(chosen)
      },
      cancel: () => sheet.close(undefined),
    }
    addQuestion(sheets, sheet)
  })
}

/** Masks the app, whatever page opens, until the returned function is called. The user can't cancel the mask. */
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

/**
 * The page whose progress mask has just disappeared. If another one follows at once, as when a form uploads several
 * files, it belongs to the same page, although a call may cover that page by now.
 */
let pageInProgress: OpenPage | undefined

/** Masks the page and shows the progress while `work` runs. Going back aborts the signal that `work` receives. */
export async function withProgressMask<T>(text: string, work: (onProgress: (share: number) => void, signal: AbortSignal) => Promise<T>): Promise<T> {
  const controller = new AbortController()
  const page = pageInProgress ?? topPage()
  const task = shallowReactive<LoadingTask>({ page, text, progress: 0, cancel: () => controller.abort() })
  try {
    return await runMasked(task, work(share => task.progress = share, controller.signal))
  }
  finally {
    pageInProgress = page
    setTimeout(() => pageInProgress = undefined)
  }
}

/** Masks the page while `work` runs. Going back removes the mask, but `work` continues. */
export function withLoadingMask<T>(text: string, work: Promise<T>): Promise<T> {
  const page = topPage()
  const task: LoadingTask = { page, text, cancel() {
    removeFrom(loadingTasks, task)
    if (page)
      page.cancelledWaits++
  } }
  return runMasked(task, work)
}

/**
 * Handles the back key while something covers the pages: closes the top sheet or dialog, or cancels the loading task.
 * Returns false if nothing covers them; true also if the dialog or task can't be cancelled.
 */
export function closeTopOverlay(): boolean {
  const [sheet, dialog, task] = [shownSheet.value, shownDialog.value, shownTask.value]
  if (sheet)
    sheet.cancel()
  else if (dialog)
    dialog.cancelText && !dialog.ignoresBackKey && dialog.cancel()
  else
    task?.cancel?.()
  return !!(sheet || dialog || task)
}
