import { getPermissionState } from './permissions'
import { isNativeApp, platform } from './platform'

let currentCount = 0

async function updateBadge(): Promise<void> {
  // Don't set the badge on iPhones before notifications are permitted: iOS would ask for a permission that covers only
  // badges, and banners and sounds couldn't be requested any more.
  if (platform === 'ios' && await getPermissionState('notices') !== 'granted')
    return
  if (isNativeApp)
    await (await import('@capawesome/capacitor-badge')).Badge.set({ count: currentCount })
  else
    await navigator.setAppBadge?.(currentCount)
}

/** Sets the number on the app's icon again after the system has removed it. */
export const reapplyIconBadge = (): Promise<void> => updateBadge().catch(error => console.debug('icon badge', error))

/** Sets the number on the app's icon; 0 removes it. */
export async function setIconBadge(count: number): Promise<void> {
  currentCount = count
  await reapplyIconBadge()
}
