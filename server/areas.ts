import type { Area } from './kernel'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Every file of a folder is an area; it exports the function that declares its endpoints. */
async function areasIn(folder: string, except?: string): Promise<Area[]> {
  const files = readdirSync(join(import.meta.dirname, folder), { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts') && !(except && file.startsWith(except)))
  const modules = await Promise.all(files.map(file => import(`./${folder}/${file}`) as Promise<Record<string, Area>>))
  return modules.flatMap(module => Object.values(module))
}

/** What the main server answers, what the shop answers, and what only the panel for trying things out asks */
export const findAreas = async () => ({
  main: await areasIn('areas', 'shop/'),
  shop: await areasIn('areas/shop'),
  panel: await areasIn('dev/parts'),
})
