import type { Routes } from '../../kernel'
import { now } from '../../clock'
import { adService } from '../../promotions/advertisements'
import { CARDS, getOrCreateWheel } from '../../promotions/wheel'
import { nextPrizes, wheels } from '../../world/wheels'

export function wheelAndAdPanelRoutes({ open }: Routes) {
  open.get('/dev/prizes', () => CARDS)
  /** Sets the prize of the next spin of the prize wheel: the name of a card to collect, or an amount. */
  open.post('/dev/prize', ({ fields }) => void nextPrizes.push({ value: fields.text('value') }))
  open.post('/dev/spins', ({ fields }) => {
    const { id, spins } = getOrCreateWheel(fields.number('userId'))
    wheels.change(id, { spins: spins + fields.number('count', 10) })
  })
  /** Sets the score, ingots and cards that a user has collected on the prize wheel. */
  open.post('/dev/wheel', ({ fields }) => void wheels.change(getOrCreateWheel(fields.number('userId')).id, { score: fields.number('score'), ingots: fields.number('ingots'), cards: fields.list<number>('cards') }))
  open.post('/dev/wheelEnds', ({ fields }) => void wheels.change(getOrCreateWheel(fields.number('userId')).id, { until: now() + fields.number('ms', 10_000) }))
  open.post('/dev/advertisements', ({ fields }) => {
    adService.delayMs = fields.number('delay')
  })
}
