import { getAppVersion } from '@/api/app'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { installedVersion } from '@/platform/appVersion'
import { useRoot } from '@/store/root'

/** Offers an update when the server has another version; checks once each time the app comes to the front. */
export async function checkVersion(): Promise<void> {
  const root = useRoot()
  if (!root.is_onShow)
    return
  root.is_onShow = false
  const { data } = await getAppVersion()
  if (!sameId(data.versionCode, await installedVersion()))
    jump_url('/update/index')
}

/** `code` is above 0 if a newer version is available. */
export async function callCheckVersion(): Promise<{ code: number }> {
  const { data } = await getAppVersion()
  return { code: Math.max(0, data.versionCode - await installedVersion()) }
}
