import { platform } from './platform'
import { reapplyStatusBarTextColor } from './statusBar'

export interface PickOptions {
  kind: 'image' | 'video' | 'document'
  /** Opens the camera instead of the file picker, if the browser supports that */
  camera?: boolean
  /** Lets the user pick several files. */
  multiple?: boolean
}

/** Whether the user can pick documents on the device. On iPhones, only documents from chats can be sent. */
export const canPickDocuments = platform !== 'ios'

/** Whether a file input can open the camera. Desktop browsers would show the file picker instead. */
export const canOpenCamera = 'capture' in (globalThis.HTMLInputElement?.prototype ?? {})

/** The version from which Android's web views report that the user has cancelled the file picker */
const MIN_VERSION_WITH_CANCEL_EVENT = 113
/** How long the files may take to arrive after the user has returned from the file picker */
const FILE_ARRIVAL_MS = 2000

const reportsCancelling = () => platform !== 'android' || Number(/Chrome\/(\d+)/.exec(navigator.userAgent)?.[1]) >= MIN_VERSION_WITH_CANCEL_EVENT

/** Calls `returned` when the user has returned to the app and no files have arrived. Returns a function that ends this. */
async function watchReturnWithoutFiles(returned: () => void): Promise<() => void> {
  const { App } = await import('@capacitor/app')
  let timer: ReturnType<typeof setTimeout> | undefined
  const listeners = await Promise.all([
    App.addListener('resume', () => void (timer = setTimeout(returned, FILE_ARRIVAL_MS))),
    // The system may ask for the camera before it opens the picker.
    App.addListener('pause', () => clearTimeout(timer)),
  ])
  return () => {
    clearTimeout(timer)
    listeners.forEach(listener => listener.remove())
  }
}

/** Opens the system's file picker. Returns an empty list if the user cancels. */
export function pickFiles({ kind, camera = false, multiple = false }: PickOptions): Promise<File[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input')
    input.type = 'file'
    input.accept = kind === 'document' ? '' : `${kind}/*`
    input.multiple = multiple && !camera
    if (camera)
      input.setAttribute('capture', 'environment')
    input.hidden = true
    let watching: Promise<() => void> | undefined
    const finish = (files: File[]) => {
      watching?.then(stopWatching => stopWatching())
      input.remove()
      reapplyStatusBarTextColor()
      resolve(files)
    }
    input.addEventListener('change', () => finish([...input.files ?? []]))
    input.addEventListener('cancel', () => finish([]))
    // On some systems, the input must be in the document.
    document.body.append(input)
    input.click()
    if (!reportsCancelling())
      watching = watchReturnWithoutFiles(() => finish([]))
  })
}
