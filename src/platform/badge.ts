import { grantOf } from './permissions'
import { onPhone, shell } from './shell'

let shown = 0

async function show(): Promise<void> {
  // Setting the number makes an iPhone ask for the permission, without a word of why, and for the number only: banners
  // and sound could never be asked for again.
  if (shell === 'ios' && await grantOf('notices') !== 'granted')
    return
  if (onPhone)
    await (await import('@capawesome/capacitor-badge')).Badge.set({ count: shown })
  else
    await navigator.setAppBadge?.(shown)
}

/** Shows it again where the system has taken it away. */
export const showIconBadge = (): Promise<void> => show().catch(error => console.debug('icon badge', error))

/** The number on the app's icon; 0 removes it. */
export async function setIconBadge(count: number): Promise<void> {
  shown = count
  await showIconBadge()
}
