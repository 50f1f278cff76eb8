import { onPhone } from './shell'

/** The number on the app's icon; 0 removes it. */
export async function setIconBadge(count: number): Promise<void> {
  try {
    if (onPhone)
      await (await import('@capawesome/capacitor-badge')).Badge.set({ count })
    else
      await navigator.setAppBadge?.(count)
  }
  catch (error) {
    console.debug('icon badge', error)
  }
}
