/*
 * Reads the source text of the app and the server, and fails when imports or file locations break
 * the project's rules. The import graph of both folders is built once, before the tests run, and
 * the tests then query it. Paths are relative, so the working directory must be the project root.
 * Offenders are collected in a list that must be empty, so a failure names them.
 */
import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path'
import { expect, it } from 'vitest'
import { pageFileOf } from './frame/stack/pageFile'
import routes from './wire/routes.json'

/** The layers of the app. Each may import only from those before it. */
const LAYERS = ['config', 'common', 'wire', 'platform', 'store', 'frame', 'api', 'db', 'data', 'session', 'messaging', 'features', 'components', 'pages']
/** Folders that the server may import, too */
const SHARED_WITH_SERVER = ['config', 'common', 'wire']

const isTest = (file: string) => /\.test\.ts$|\/testing\.ts$/.test(file)

function filesIn(folder: string): string[] {
  return readdirSync(folder).flatMap((name) => {
    const path = join(folder, name)
    return statSync(path).isDirectory() ? filesIn(path) : /\.(?:ts|vue)$/.test(name) && !isTest(path) ? [path] : []
  })
}

/**
 * Finds single-quoted specifiers that start with `@/` or a dot, including type imports and
 * `import('…')`; packages don't match. In `src/store/user.ts`, `./cache` becomes
 * `src/store/cache.ts`, the same form as the keys of `uses`. A specifier that leads to no file is
 * dropped.
 */
function usedBy(file: string): string[] {
  const specifiers = [...readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*(?:\(\s*)?'((?:@\/|\.)[^']+)'/g)].map(([, specifier]) => specifier)
  return specifiers.flatMap((specifier) => {
    const path = specifier.startsWith('@/') ? join('src', specifier.slice(2)) : normalize(join(dirname(file), specifier))
    return [path, `${path}.ts`].find(one => existsSync(one) && statSync(one).isFile()) ?? []
  })
}

const codeBases = ['src', 'server'].map((house) => {
  const files = filesIn(house)
  return { house, uses: new Map(files.map(file => [file, usedBy(file)])) }
})

/**
 * Gives -1 for files outside the layers, such as those in `src/samples`.
 */
const layerOf = (file: string) => LAYERS.indexOf(file.split('/')[1])
/** The first folder below `pages`; undefined for pages without a folder */
const featureOf = (file: string) => file.startsWith('src/pages/') && file.split('/').length > 3 ? file.split('/')[2] : undefined

it('imports only from lower layers, and not from other features\' pages', () => {
  const arrows = [...codeBases[0].uses].flatMap(([file, used]) => used.map(other => [file, other]))
  const wrong = arrows.filter(([file, other]) => {
    // A file outside the layers may import anything, but no layer may import it. `store` (4)
    // importing `api` (6) is wrong, and the reverse is allowed.
    const up = layerOf(file) >= 0 && (layerOf(other) < 0 || layerOf(other) > layerOf(file))
    const aside = featureOf(file) && featureOf(other) && featureOf(file) !== featureOf(other)
    return up || aside
  })
  expect(wrong.map(arrow => arrow.join(' -> '))).toEqual([])
})

it('lets the server import only shared folders', () => {
  const wrong = [...codeBases[1].uses].flatMap(([file, used]) => used.filter(other => other.startsWith('src/') && !SHARED_WITH_SERVER.includes(other.split('/')[1])).map(other => `${file} -> ${other}`))
  expect(wrong).toEqual([])
})

it('keeps components used by one feature beside its pages', () => {
  const users = new Map<string, Set<string>>()
  const placeOf = (file: string) => file.split('/').slice(0, 3).join('/')
  for (const [file, used] of codeBases[0].uses) {
    // The page with samples doesn't count as a user of components, because it shows all of them.
    const parts = file.startsWith('src/samples/') ? [] : used.filter(other => other.startsWith('src/components/') && placeOf(other) !== placeOf(file))
    for (const folder of parts.map(placeOf))
      users.set(folder, (users.get(folder) ?? new Set()).add(placeOf(file)))
  }
  // A component folder is misplaced if its only user is a folder or file below `src/pages`. A
  // second user anywhere, even another component, justifies its place.
  const misplaced = [...users].flatMap(([folder, [first, ...others]]) => !others.length && first.startsWith('src/pages/') ? `${folder} belongs into ${first}` : [])
  expect(misplaced).toEqual([])
})

it('has a route for every page', () => {
  // Only `.vue` files whose names start with a lower-case letter count as pages.
  const files = filesIn('src/pages').filter(file => /\/[a-z][^/]*\.vue$/.test(file)).map(file => file.slice('src/'.length))
  const opened = new Set([...routes, { path: 'pages/mini_program/index' }].map(({ path }) => pageFileOf(path)))
  expect(files.filter(file => !opened.has(file))).toEqual([])
})

it('uses packet names instead of numbers', () => {
  // Finds `action` compared with or set to a digit, quoted or not, such as `action === 5` or
  // `action: '5'`.
  const numbered = codeBases.flatMap(({ uses }) => [...uses.keys()])
    .filter(file => file !== 'src/wire/packets.ts' && /\baction\)? ?(?:[!=]==|[<>]=?|:) ?'?\d/.test(readFileSync(file, 'utf8')))
  expect(numbered).toEqual([])
})

it.each(codeBases)('has no circular imports in $house', ({ uses }) => {
  const done = new Set<string>()
  const circles: string[] = []
  // Searches depth-first, with `way` holding the files from the start to the current one. If a
  // imports b and b imports a, the second visit to a records `a -> b -> a`.
  function follow(file: string, way: string[]): void {
    if (way.includes(file))
      circles.push([...way.slice(way.indexOf(file)), file].join(' -> '))
    if (done.has(file) || way.includes(file))
      return
    uses.get(file)?.forEach(other => follow(other, [...way, file]))
    // Marked only after all its imports were followed, so that later starts skip it and a circle
    // isn't reported again from each of its files.
    done.add(file)
  }
  for (const file of uses.keys())
    follow(file, [])
  expect(circles).toEqual([])
})
