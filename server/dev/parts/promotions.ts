import type { Routes } from '../../kernel'
import { now } from '../../clock'
import { adService } from '../../promotions/advertisements'
import { CARDS, wheelOf } from '../../promotions/wheel'
import { nextPrizes, wheels } from '../../world/wheels'

export function promotions({ open }: Routes) {
  open.get('/dev/prizes', () => CARDS)
  /** What the next draw brings: a beast card by its name, or an amount */
  open.post('/dev/prize', ({ fields }) => void nextPrizes.push({ value: fields.text('value') }))
  open.post('/dev/spins', ({ fields }) => {
    const { id, spins } = wheelOf(fields.number('userId'))
    wheels.change(id, { spins: spins + fields.number('count', 10) })
  })
  /** What somebody has collected so far */
  open.post('/dev/wheel', ({ fields }) => void wheels.change(wheelOf(fields.number('userId')).id, { score: fields.number('score'), ingots: fields.number('ingots'), cards: fields.list<number>('cards') }))
  open.post('/dev/wheelEnds', ({ fields }) => void wheels.change(wheelOf(fields.number('userId')).id, { until: now() + fields.number('ms', 10_000) }))
  open.post('/dev/advertisements', ({ fields }) => {
    adService.delay = fields.number('delay')
  })
}
