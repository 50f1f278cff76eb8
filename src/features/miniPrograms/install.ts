import { getAppletInfo } from '@/api/appletInfo'
import { siteinfo } from '@/config/siteinfo'
import { hint_text } from '@/frame/overlays'
import { downloadProgram, installedProgram, installProgram } from '@/platform/programs'

async function orSay<T>(failure: string, work: Promise<T>): Promise<T> {
  try {
    return await work
  }
  catch (error) {
    hint_text(failure)
    throw error
  }
}

async function bring(id: string): Promise<string> {
  const { data: { version, appletPath } } = await getAppletInfo(id)
  const known = await installedProgram(id).catch(() => undefined)
  if (known?.version === Number(version))
    return known.document
  const document = await orSay('初始化失败', downloadProgram(new URL(appletPath, siteinfo.baseUrl).href))
  await orSay('安装失败', installProgram({ id, version: Number(version), document }))
  return document
}

const coming = new Map<string, Promise<string>>()

/** The newest version of a service; who opens it a second time meanwhile waits for the same one. */
export function newestProgram(id: string): Promise<string> {
  if (!coming.has(id))
    coming.set(id, bring(id).finally(() => coming.delete(id)))
  return coming.get(id)!
}
