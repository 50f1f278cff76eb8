import { getAppVersion } from '@/api/app'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { installedVersion } from '@/platform/appVersion'
import { useRoot } from '@/store/root'

/** Once after each return of the app to the front: offers the update when the server names another version. */
export async function checkVersion(): Promise<void> {
  const root = useRoot()
  if (!root.is_onShow)
    return
  root.is_onShow = false
  const { data } = await getAppVersion()
  if (!sameId(data.versionCode, await installedVersion()))
    jump_url('/update/index')
}

/** `code` above 0: a newer version can be had. */
export async function callCheckVersion(): Promise<{ code: number }> {
  const { data } = await getAppVersion()
  return { code: Math.max(0, data.versionCode - await installedVersion()) }
}
