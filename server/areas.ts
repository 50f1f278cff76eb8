import type { Area } from './kernel'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Loads all areas in a folder. An area is a function that declares related endpoints; each file exports one or more. */
async function importAreas(folder: string, excluded?: string): Promise<Area[]> {
  const files = readdirSync(join(import.meta.dirname, folder), { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts') && !(excluded && file.startsWith(excluded)))
  const modules = await Promise.all(files.map(file => import(`./${folder}/${file}`) as Promise<Record<string, Area>>))
  return modules.flatMap(module => Object.values(module))
}

/** Loads the areas, which declare the endpoints, of the main API, the shop's API and the `/dev` panel. */
export const importEndpointAreas = async () => ({
  main: await importAreas('areas', 'shop/'),
  shop: await importAreas('areas/shop'),
  panel: await importAreas('dev/parts'),
})
