import type { InstalledProgram } from '@/platform/miniPrograms'
import { getAppletInfo } from '@/api/appletInfo'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { downloadProgram, findInstalledProgram, installProgram } from '@/platform/miniPrograms'

async function loadLatest(id: string): Promise<InstalledProgram> {
  const { data: { version, appletPath } } = await getAppletInfo(id)
  const installed = await findInstalledProgram(id).catch(() => undefined)
  if (installed?.isReady && installed.version === Number(version))
    return installed
  const document = await downloadProgram(new URL(appletPath, siteinfo.baseUrl).href).catch((error) => {
    hint_text('初始化失败')
    throw error
  })
  return { id, version: Number(version), document }
}

const loading = new Map<string, Promise<InstalledProgram>>()

/** Returns the latest version of a mini program. Simultaneous calls share one download. */
export function loadLatestMiniProgram(id: string): Promise<InstalledProgram> {
  if (!loading.has(id))
    loading.set(id, loadLatest(id).finally(() => loading.delete(id)))
  return loading.get(id)!
}

/** Installs a mini program after it has reported that it works. Until then, each opening downloads it again. */
export async function installWorkingMiniProgram(program: InstalledProgram): Promise<void> {
  if (!program.isReady)
    await installProgram({ ...program, isReady: true })
}
