import { shell } from './shell'
import { restoreStatusText } from './statusBar'

export interface PickOptions {
  kind: 'image' | 'video' | 'document'
  /** Opens the camera at once; where a browser has no way to it, its files. */
  camera?: boolean
  /** More than one can be chosen. */
  several?: boolean
}

/** iPhones only send again what has been in a chat. */
export const choosesDocuments = shell !== 'ios'

/** Whether a file field can open the camera. Browsers of computers only offer files. */
export const opensCamera = 'capture' in (globalThis.HTMLInputElement?.prototype ?? {})

/** The system's own picker; an empty list when the user cancels. Its shells take the same field as browsers. */
export function pickFiles({ kind, camera = false, several = false }: PickOptions): Promise<File[]> {
  return new Promise((resolve) => {
    const field = document.createElement('input')
    field.type = 'file'
    field.accept = kind === 'document' ? '' : `${kind}/*`
    field.multiple = several && !camera
    if (camera)
      field.setAttribute('capture', 'environment')
    field.hidden = true
    const end = (files: File[]) => {
      field.remove()
      restoreStatusText()
      resolve(files)
    }
    field.addEventListener('change', () => end([...field.files ?? []]))
    field.addEventListener('cancel', () => end([]))
    // Some systems only answer to a field that stands in the page.
    document.body.append(field)
    field.click()
  })
}
