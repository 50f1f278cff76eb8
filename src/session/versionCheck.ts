import { getAppVersion } from '@/api/app'
import { sameId } from '@/common/ids'
import { jump_url } from '@/frame/navigation'
import { getRunningVersionCode } from '@/platform/appVersion'
import { useRoot } from '@/store/root'

/**
 * Opens the update page if the installed version differs from the latest one. Checks only once each time the app comes
 * to the front.
 */
export async function openUpdatePageIfOutdated(): Promise<void> {
  const root = useRoot()
  if (!root.is_onShow)
    return
  root.is_onShow = false
  const { data } = await getAppVersion()
  if (!sameId(data.versionCode, await getRunningVersionCode()))
    jump_url('/update/index')
}

/** Returns a `code` above 0 if the server has a newer version than the installed one. */
export async function callCheckVersion(): Promise<{ code: number }> {
  const { data } = await getAppVersion()
  return { code: Math.max(0, data.versionCode - await getRunningVersionCode()) }
}
