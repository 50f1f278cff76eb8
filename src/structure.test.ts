import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { dirname, join, normalize } from 'node:path'
import { expect, it } from 'vitest'
import { fileOf } from './frame/stack/fileOf'
import routes from './wire/routes.json'

/** A room uses those above it in this list, never one below. */
const ROOMS = ['config', 'common', 'wire', 'platform', 'store', 'frame', 'api', 'db', 'data', 'session', 'messaging', 'features', 'components', 'pages']
/** What the server may use, too */
const OF_BOTH = ['config', 'common', 'wire']

const isTest = (file: string) => /\.test\.ts$|\/testing\.ts$/.test(file)

function filesIn(folder: string): string[] {
  return readdirSync(folder).flatMap((name) => {
    const path = join(folder, name)
    return statSync(path).isDirectory() ? filesIn(path) : /\.(?:ts|vue)$/.test(name) && !isTest(path) ? [path] : []
  })
}

function usedBy(file: string): string[] {
  const specifiers = [...readFileSync(file, 'utf8').matchAll(/(?:from|import)\s*(?:\(\s*)?'((?:@\/|\.)[^']+)'/g)].map(([, specifier]) => specifier)
  return specifiers.flatMap((specifier) => {
    const path = specifier.startsWith('@/') ? join('src', specifier.slice(2)) : normalize(join(dirname(file), specifier))
    return [path, `${path}.ts`].find(one => existsSync(one) && statSync(one).isFile()) ?? []
  })
}

const houses = ['src', 'server'].map((house) => {
  const files = filesIn(house)
  return { house, uses: new Map(files.map(file => [file, usedBy(file)])) }
})

const roomOf = (file: string) => ROOMS.indexOf(file.split('/')[1])
/** `pages/dialog/writing/…` belongs to `dialog`; a page that stands alone to nobody. */
const featureOf = (file: string) => file.startsWith('src/pages/') && file.split('/').length > 3 ? file.split('/')[2] : undefined

it('uses only rooms above, and no page the folder of another', () => {
  const arrows = [...houses[0].uses].flatMap(([file, used]) => used.map(other => [file, other]))
  const wrong = arrows.filter(([file, other]) => {
    const up = roomOf(file) >= 0 && (roomOf(other) < 0 || roomOf(other) > roomOf(file))
    const aside = featureOf(file) && featureOf(other) && featureOf(file) !== featureOf(other)
    return up || aside
  })
  expect(wrong.map(arrow => arrow.join(' -> '))).toEqual([])
})

it('lets the server use what both sides say, and nothing else of the app', () => {
  const wrong = [...houses[1].uses].flatMap(([file, used]) => used.filter(other => other.startsWith('src/') && !OF_BOTH.includes(other.split('/')[1])).map(other => `${file} -> ${other}`))
  expect(wrong).toEqual([])
})

it('keeps beside its pages what only they draw with', () => {
  const users = new Map<string, Set<string>>()
  const placeOf = (file: string) => file.split('/').slice(0, 3).join('/')
  for (const [file, used] of houses[0].uses) {
    // A page of samples shows everything.
    const parts = file.startsWith('src/samples/') ? [] : used.filter(other => other.startsWith('src/components/') && placeOf(other) !== placeOf(file))
    for (const folder of parts.map(placeOf))
      users.set(folder, (users.get(folder) ?? new Set()).add(placeOf(file)))
  }
  const misplaced = [...users].flatMap(([folder, [first, ...others]]) => !others.length && first.startsWith('src/pages/') ? `${folder} belongs into ${first}` : [])
  expect(misplaced).toEqual([])
})

it('opens every page by a route', () => {
  const files = filesIn('src/pages').filter(file => /\/[a-z][^/]*\.vue$/.test(file)).map(file => file.slice('src/'.length))
  const opened = new Set([...routes, { path: 'pages/mini_program/index' }].map(({ path }) => fileOf(path)))
  expect(files.filter(file => !opened.has(file))).toEqual([])
})

it('names what the channel carries', () => {
  const numbered = houses.flatMap(({ uses }) => [...uses.keys()])
    .filter(file => file !== 'src/wire/packets.ts' && /\baction\)? ?(?:[!=]==|[<>]=?|:) ?'?\d/.test(readFileSync(file, 'utf8')))
  expect(numbered).toEqual([])
})

it.each(houses)('has no circle in $house', ({ uses }) => {
  const done = new Set<string>()
  const circles: string[] = []
  function follow(file: string, way: string[]): void {
    if (way.includes(file))
      circles.push([...way.slice(way.indexOf(file)), file].join(' -> '))
    if (done.has(file) || way.includes(file))
      return
    uses.get(file)?.forEach(other => follow(other, [...way, file]))
    done.add(file)
  }
  for (const file of uses.keys())
    follow(file, [])
  expect(circles).toEqual([])
})
