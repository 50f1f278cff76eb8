import { isNativeApp } from './platform'

export interface SharedLink {
  title: string
  text?: string
  url: string
}

/** Whether the device can share links; some desktop browsers can't. */
export const canShare = (): boolean => isNativeApp || 'share' in navigator

/** Opens the system's share dialog. Returns false if the user cancels or sharing fails. */
export async function openSystemShareDialog(link: SharedLink): Promise<boolean> {
  try {
    if (isNativeApp)
      await (await import('@capacitor/share')).Share.share(link)
    else
      await navigator.share(link)
    return true
  }
  catch (error) {
    console.debug('share', error)
    return false
  }
}
