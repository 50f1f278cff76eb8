import type { Routes } from '../../kernel'
import type { RailSettings } from '../../world/trains'
import type { FrequentPassenger } from '@/wire/trains'
import { addAccount } from '../../trains/passengers'
import { railSettings, smsChecks } from '../../world/trains'

const USUAL: Omit<RailSettings, 'id'> = { stepMs: 3000, fails: '' }

export function trains({ open }: Routes) {
  open.get('/dev/trains', () => ({ ...USUAL, ...railSettings.get(1), checks: smsChecks.all().filter(({ sent }) => !sent) }))
  /** `stepMs`: how long each step at the railway takes. `fails`: the next "hold", "issue" or "refund" does. */
  open.post('/dev/trains', ({ fields }) => {
    const settings = {
      ...USUAL,
      ...railSettings.get(1),
      ...fields.has('stepMs') && { stepMs: fields.number('stepMs') },
      ...fields.has('fails') && { fails: fields.text('fails') as RailSettings['fails'] },
    }
    if (railSettings.get(1))
      railSettings.change(1, settings)
    else
      railSettings.add({ ...settings, id: 1 })
  })
  /** Gives a user an account with adults who have been checked. */
  open.post('/dev/trains/link', ({ fields }): FrequentPassenger[] => addAccount(fields.number('uid'), fields.list<string>('passengers', [])))
  /** The passenger sends the text message that the railway asked for. */
  open.post('/dev/trains/sms', ({ fields }) => {
    smsChecks.all().filter(({ code }) => code === fields.text('code')).forEach(({ id }) => smsChecks.change(id, { sent: true }))
  })
}
