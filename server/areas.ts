import type { Area } from './kernel'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Loads all areas in a folder. Each file there exports the function that declares its endpoints. */
async function loadAreas(folder: string, excluded?: string): Promise<Area[]> {
  const files = readdirSync(join(import.meta.dirname, folder), { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts') && !(excluded && file.startsWith(excluded)))
  const modules = await Promise.all(files.map(file => import(`./${folder}/${file}`) as Promise<Record<string, Area>>))
  return modules.flatMap(module => Object.values(module))
}

/** The areas of the main API, of the shop's API, and of the `/dev` panel */
export const loadAllAreas = async () => ({
  main: await loadAreas('areas', 'shop/'),
  shop: await loadAreas('areas/shop'),
  panel: await loadAreas('dev/parts'),
})
