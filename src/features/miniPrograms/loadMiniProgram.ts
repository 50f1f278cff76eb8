import type { InstalledMiniProgram } from '@/platform/miniPrograms'
import { getAppletInfo } from '@/api/appletInfo'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { fetchMiniProgramHtml, findInstalledMiniProgram, saveMiniProgram } from '@/platform/miniPrograms'

async function findOrDownloadLatest(id: string): Promise<InstalledMiniProgram> {
  const { data: { version, appletPath } } = await getAppletInfo(id)
  const installed = await findInstalledMiniProgram(id).catch(() => undefined)
  if (installed?.isReady && installed.version === Number(version))
    return installed
  const document = await fetchMiniProgramHtml(new URL(appletPath, siteinfo.baseUrl).href).catch((error) => {
    hint_text('初始化失败')
    throw error
  })
  return { id, version: Number(version), document }
}

const loading = new Map<string, Promise<InstalledMiniProgram>>()

/**
 * Returns the latest version of a mini program: the installed one if it's up to date, otherwise a download.
 * Simultaneous calls share one download.
 */
export function loadLatestMiniProgram(id: string): Promise<InstalledMiniProgram> {
  if (!loading.has(id))
    loading.set(id, findOrDownloadLatest(id).finally(() => loading.delete(id)))
  return loading.get(id)!
}

/**
 * Installs a downloaded mini program. Call this only when it has started successfully: a version that fails to start
 * must not be installed, so that the next opening downloads it again.
 */
export async function installAfterSuccessfulStart(program: InstalledMiniProgram): Promise<void> {
  if (!program.isReady)
    await saveMiniProgram({ ...program, isReady: true })
}
