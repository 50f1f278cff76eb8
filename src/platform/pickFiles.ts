import { platform } from './platform'
import { restoreStatusBar } from './statusBar'

export interface PickOptions {
  kind: 'image' | 'video' | 'document'
  /** Opens the camera directly, if the browser supports that */
  camera?: boolean
  /** Allows several files. */
  multiple?: boolean
}

/** iPhones can only resend documents that are in a chat already. */
export const canPickDocuments = platform !== 'ios'

/** Whether a file input can open the camera. Desktop browsers show only files. */
export const canOpenCamera = 'capture' in (globalThis.HTMLInputElement?.prototype ?? {})

/** Opens the system's file picker. Returns an empty list if the user cancels. */
export function pickFiles({ kind, camera = false, multiple = false }: PickOptions): Promise<File[]> {
  return new Promise((resolve) => {
    const field = document.createElement('input')
    field.type = 'file'
    field.accept = kind === 'document' ? '' : `${kind}/*`
    field.multiple = multiple && !camera
    if (camera)
      field.setAttribute('capture', 'environment')
    field.hidden = true
    const end = (files: File[]) => {
      field.remove()
      restoreStatusBar()
      resolve(files)
    }
    field.addEventListener('change', () => end([...field.files ?? []]))
    field.addEventListener('cancel', () => end([]))
    // On some systems, the input must be in the document.
    document.body.append(field)
    field.click()
  })
}
