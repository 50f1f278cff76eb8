import type { Fields } from '../fields'
import type { Month } from '@/wire/bank'
import { chinaTime } from '@/common/time/china'

interface Line { kind: number, time: number, id: number }

const MOST = 100

/** A page of a log, newest first, by months: of one tab, and of one month where the user has chosen it */
export function monthsOf<Of extends Line, Entry>(lines: Readonly<Of>[], fields: Fields, shown: (line: Readonly<Of>) => Entry): Month<Entry>[] {
  const kind = fields.number('type', 0)
  const month = fields.has('timeYear') ? `${fields.text('timeYear')}-${fields.text('timeMonth', '').padStart(2, '0')}` : ''
  const [page, size] = [fields.number('currentPage', 1), Math.min(fields.number('size', 20), MOST)]
  const wanted = lines.filter(line => (!kind || line.kind === kind) && chinaTime(line.time).startsWith(month))
    .sort((one, other) => other.time - one.time || other.id - one.id)
    .slice((page - 1) * size, page * size)
  return wanted.reduce<Month<Entry>[]>((months, line) => {
    const time = chinaTime(line.time).slice(0, 7)
    if (months.at(-1)?.time !== time)
      months.push({ time, gfLogVoList: [] })
    months.at(-1)!.gfLogVoList.push(shown(line))
    return months
  }, [])
}
