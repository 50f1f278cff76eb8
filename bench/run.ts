import { readdirSync, writeFileSync } from 'node:fs'
import process from 'node:process'

/** What something takes beside what its yardstick takes in the same run */
export interface Measure {
  name: string
  value: number
  yardstick: number
  /** The largest ratio of the two that is good enough */
  limit: number
  unit?: string
}

type MeasureFile = () => Promise<Measure[]>

/** One of them that breaks off fails the run, but not the others. */
async function measuresOf(file: string): Promise<Measure[] | undefined> {
  try {
    const { default: measure } = await import(`./${file}`) as { default: MeasureFile }
    return await measure()
  }
  catch (error) {
    console.error(`${file} broke off:`, error)
  }
}

/** Runs every `*.bench.ts` of this folder, or only those whose name holds the given word. */
async function run(): Promise<void> {
  const [wanted = ''] = process.argv.slice(2)
  const files = readdirSync(import.meta.dirname).filter(file => file.endsWith('.bench.ts') && file.includes(wanted))
  const records: (Measure & { ratio: number })[] = []
  let isGood = files.length > 0
  for (const file of files) {
    const measures = await measuresOf(file)
    const measured = (measures ?? []).map(measure => ({ ...measure, ratio: measure.value / measure.yardstick }))
    isGood &&= !!measures && measured.every(({ ratio, limit }) => ratio <= limit)
    records.push(...measured)
    writeFileSync('bench.json', `${JSON.stringify(records, null, 2)}\n`)
    console.table(Object.fromEntries(measured.map(({ name, value, yardstick, ratio, limit, unit = 'ms' }) => [name, {
      'value': `${value.toFixed(2)} ${unit}`,
      'yardstick': `${yardstick.toFixed(2)} ${unit}`,
      'ratio': ratio.toFixed(2),
      'limit': limit,
      '': ratio <= limit ? 'good' : 'TOO SLOW',
    }])))
  }
  process.exit(isGood ? 0 : 1)
}

run()
