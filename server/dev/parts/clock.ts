/*
 * Reads the server's clock and advances it by the posted milliseconds.
 */
import type { Routes } from '../../kernel'
import { advanceClock, now } from '../../clock'

export function clockPanelRoutes({ open }: Routes) {
  open.get('/dev/clock', now)
  open.post('/dev/clock', ({ fields }) => advanceClock(fields.number('ms')))
}
