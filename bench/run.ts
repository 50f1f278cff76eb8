import { readdirSync, writeFileSync } from 'node:fs'
import process from 'node:process'

/** A measured value, compared to a yardstick: another value of the same run, or a fixed one */
export interface Measure {
  name: string
  value: number
  yardstick: number
  /** The highest acceptable ratio of `value` to `yardstick`, which is a simpler measurement or a fixed value */
  limit: number
  unit?: string
}

type MeasureFile = () => Promise<Measure[]>

/** A benchmark that throws an error makes the run fail, but the others still run. */
async function runFile(file: string): Promise<Measure[] | undefined> {
  try {
    const { default: measure } = await import(`./${file}`) as { default: MeasureFile }
    return await measure()
  }
  catch (error) {
    console.error(`${file} broke off:`, error)
  }
}

/** Runs every `*.bench.ts` file, or only those whose names contain the given word. */
async function runBenchmarks(): Promise<void> {
  const [filter = ''] = process.argv.slice(2)
  const files = readdirSync(import.meta.dirname).filter(file => file.endsWith('.bench.ts') && file.includes(filter))
  const records: (Measure & { ratio: number })[] = []
  let isGood = files.length > 0
  for (const file of files) {
    const measures = await runFile(file)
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

runBenchmarks()
