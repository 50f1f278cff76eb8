import { isNativeApp } from './platform'

/** Opens a URL in the phone's app for it. Returns false if there is none, and always in browsers. */
export async function launchAppForUrl(address: string): Promise<boolean> {
  if (!isNativeApp)
    return false
  const { AppLauncher } = await import('@capacitor/app-launcher')
  // iPhones reject URLs with unencoded characters.
  return (await AppLauncher.openUrl({ url: new URL(address).href })).completed
}
