import { siteinfo } from '@/config/siteinfo'
import { onPhone } from './shell'

/** What is installed: a phone's shell may be newer than the pages in it, and the other way round. */
export async function installedVersion(): Promise<number> {
  if (!onPhone)
    return siteinfo.versionCode
  const { App } = await import('@capacitor/app')
  return Math.max(siteinfo.versionCode, Number((await App.getInfo()).build) || 0)
}

/** Its name, as people read it */
export async function installedVersionName(): Promise<string> {
  if (!onPhone)
    return siteinfo.versionName
  const { App } = await import('@capacitor/app')
  const { build, version } = await App.getInfo()
  return Number(build) > siteinfo.versionCode ? version : siteinfo.versionName
}
