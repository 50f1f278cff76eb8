import { onPhone } from './shell'

export interface SharedLink {
  title: string
  text?: string
  url: string
}

/** Some browsers of computers have no share sheet. */
export const canShare = (): boolean => onPhone || 'share' in navigator

/** Opens the system's sheet with the apps that take a link. False when the user turns back. */
export async function shareLink(link: SharedLink): Promise<boolean> {
  try {
    if (onPhone)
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
