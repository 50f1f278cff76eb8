import { siteinfo } from '@/config/siteinfo'
import { isNativeApp } from './platform'

/** The installed version number: the higher one of the web code and the native app, which are updated separately */
export async function installedVersion(): Promise<number> {
  if (!isNativeApp)
    return siteinfo.versionCode
  const { App } = await import('@capacitor/app')
  return Math.max(siteinfo.versionCode, Number((await App.getInfo()).build) || 0)
}

/** The displayed version, such as "1.2.3" */
export async function installedVersionName(): Promise<string> {
  if (!isNativeApp)
    return siteinfo.versionName
  const { App } = await import('@capacitor/app')
  const { build, version } = await App.getInfo()
  return Number(build) > siteinfo.versionCode ? version : siteinfo.versionName
}
