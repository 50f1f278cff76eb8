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
    const finish = (files: File[]) => {
      input.remove()
      reapplyStatusBarTextColor()
      resolve(files)
    }
    input.addEventListener('change', () => finish([...input.files ?? []]))
    input.addEventListener('cancel', () => finish([]))
    // On some systems, the input must be in the document.
    document.body.append(input)
    input.click()
  })
}
