import { siteinfo } from '@/config/siteinfo'
import { isNativeApp } from './platform'

/**
 * Returns the number of the installed version. The web code and the native app around it are updated separately; the
 * higher number counts.
 */
export async function getRunningVersionCode(): Promise<number> {
  if (!isNativeApp)
    return siteinfo.versionCode
  const { App } = await import('@capacitor/app')
  return Math.max(siteinfo.versionCode, Number((await App.getInfo()).build) || 0)
}

/** Returns the name of the installed version for display, such as "1.2.3". */
export async function getRunningVersionName(): Promise<string> {
  if (!isNativeApp)
    return siteinfo.versionName
  const { App } = await import('@capacitor/app')
  const { build, version } = await App.getInfo()
  return Number(build) > siteinfo.versionCode ? version : siteinfo.versionName
}
