import type { Program } from '@/platform/programs'
import { getAppletInfo } from '@/api/appletInfo'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { downloadProgram, installedProgram, installProgram } from '@/platform/programs'

async function bring(id: string): Promise<Program> {
  const { data: { version, appletPath } } = await getAppletInfo(id)
  const known = await installedProgram(id).catch(() => undefined)
  if (known?.isReady && known.version === Number(version))
    return known
  const document = await downloadProgram(new URL(appletPath, siteinfo.baseUrl).href).catch((error) => {
    hint_text('初始化失败')
    throw error
  })
  return { id, version: Number(version), document }
}

const coming = new Map<string, Promise<Program>>()

/** The newest version of a service; who opens it a second time meanwhile waits for the same one. */
export function newestProgram(id: string): Promise<Program> {
  if (!coming.has(id))
    coming.set(id, bring(id).finally(() => coming.delete(id)))
  return coming.get(id)!
}

/** Installs a service once it has said that it runs; until then each opening downloads it again. */
export async function keepProgram(program: Program): Promise<void> {
  if (!program.isReady)
    await installProgram({ ...program, isReady: true })
}
