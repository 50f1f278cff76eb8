import type { Area } from './kernel'
import { readdirSync } from 'node:fs'
import { join } from 'node:path'

/** Every file of the folder is an area of the server; it exports the function that declares its endpoints. */
export async function findAreas(): Promise<Area[]> {
  const names = readdirSync(join(import.meta.dirname, 'areas')).filter(file => !file.endsWith('.test.ts')).map(file => file.replace(/\.ts$/, ''))
  const modules = await Promise.all(names.map(name => import(`./areas/${name}.ts`) as Promise<Record<string, Area>>))
  return modules.flatMap(module => Object.values(module))
}
