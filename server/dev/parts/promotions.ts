import type { Routes } from '../../kernel'
import { now } from '../../clock'
import { adService } from '../../promotions/advertisements'
import { CARDS, getOrCreateWheel } from '../../promotions/wheel'
import { nextPrizes, wheels } from '../../world/wheels'

export function promotionsPanelRoutes({ open }: Routes) {
  open.get('/dev/prizes', () => CARDS)
  /** Sets the result of the next draw: the name of a beast card, or an amount. */
  open.post('/dev/prize', ({ fields }) => void nextPrizes.push({ value: fields.text('value') }))
  open.post('/dev/spins', ({ fields }) => {
    const { id, spins } = getOrCreateWheel(fields.number('userId'))
    wheels.change(id, { spins: spins + fields.number('count', 10) })
  })
  /** Sets what a user has collected so far. */
  open.post('/dev/wheel', ({ fields }) => void wheels.change(getOrCreateWheel(fields.number('userId')).id, { score: fields.number('score'), ingots: fields.number('ingots'), cards: fields.list<number>('cards') }))
  open.post('/dev/wheelEnds', ({ fields }) => void wheels.change(getOrCreateWheel(fields.number('userId')).id, { until: now() + fields.number('ms', 10_000) }))
  open.post('/dev/advertisements', ({ fields }) => {
    adService.delay = fields.number('delay')
  })
}
