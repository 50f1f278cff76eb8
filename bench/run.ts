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

/** Runs every `*.bench.ts` of this folder, or only those whose name holds the given word. */
async function run(): Promise<void> {
  const [wanted = ''] = process.argv.slice(2)
  const files = readdirSync(import.meta.dirname).filter(file => file.endsWith('.bench.ts') && file.includes(wanted))
  const measures: Measure[] = []
  for (const file of files) {
    const { default: measure } = await import(`./${file}`) as { default: () => Promise<Measure[]> }
    measures.push(...await measure())
  }
  const records = measures.map(measure => ({ ...measure, ratio: measure.value / measure.yardstick }))
  writeFileSync('bench.json', `${JSON.stringify(records, null, 2)}\n`)
  console.table(Object.fromEntries(records.map(({ name, value, yardstick, ratio, limit, unit = 'ms' }) => [name, {
    'value': `${value.toFixed(2)} ${unit}`,
    'yardstick': `${yardstick.toFixed(2)} ${unit}`,
    'ratio': ratio.toFixed(2),
    'limit': limit,
    '': ratio <= limit ? 'good' : 'TOO SLOW',
  }])))
  process.exit(records.every(({ ratio, limit }) => ratio <= limit) ? 0 : 1)
}

run()
