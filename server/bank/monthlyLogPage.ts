import type { Fields } from '../fields'
import type { LogMonth } from '@/wire/bank'
import { formatChinaTime } from '@/common/time/china'

interface LogEntry { kind: number, time: number, id: number }

const MAX_PAGE_SIZE = 100

/**
 * Returns one page of a user's log, latest entries first, grouped by month. The request's fields select the page, and
 * optionally one kind of entry and one month.
 */
export function groupLogPageByMonth<Of extends LogEntry, Entry>(lines: Readonly<Of>[], fields: Fields, format: (line: Readonly<Of>) => Entry): LogMonth<Entry>[] {
  const kind = fields.number('type', 0)
  const month = fields.has('timeYear') ? `${fields.text('timeYear')}-${fields.text('timeMonth', '').padStart(2, '0')}` : ''
  const [page, size] = [fields.number('currentPage', 1), Math.min(fields.number('size', 20), MAX_PAGE_SIZE)]
  const selected = lines.filter(line => (!kind || line.kind === kind) && formatChinaTime(line.time).startsWith(month))
    .sort((one, other) => other.time - one.time || other.id - one.id)
    .slice((page - 1) * size, page * size)
  return selected.reduce<LogMonth<Entry>[]>((months, line) => {
    const time = formatChinaTime(line.time).slice(0, 7)
    if (months.at(-1)?.time !== time)
      months.push({ time, gfLogVoList: [] })
    months.at(-1)!.gfLogVoList.push(format(line))
    return months
  }, [])
}
