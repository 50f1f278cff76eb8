import type { Routes } from '../../kernel'
import { moveClock, now } from '../../clock'

export function clock({ open }: Routes) {
  open.get('/dev/clock', now)
  open.post('/dev/clock', ({ fields }) => moveClock(fields.number('ms')))
}
