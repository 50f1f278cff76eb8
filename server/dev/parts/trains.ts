import type { Routes } from '../../kernel'
import type { RailSettings } from '../../world/trains'
import type { FrequentPassenger } from '@/wire/trains'
import { linkSampleRailAccount } from '../../trains/passengers'
import { railSettings, smsChecks } from '../../world/trains'

const DEFAULTS: Omit<RailSettings, 'id'> = { stepMs: 3000, fails: '' }

export function trainsPanelRoutes({ open }: Routes) {
  open.get('/dev/trains', () => ({ ...DEFAULTS, ...railSettings.get(1), checks: smsChecks.all().filter(({ sent }) => !sent) }))
  /** `stepMs`: how long each step at the railway takes. `fails`: the step ("hold", "issue" or "refund") that fails next. */
  open.post('/dev/trains', ({ fields }) => {
    const settings = {
      ...DEFAULTS,
      ...railSettings.get(1),
      ...fields.has('stepMs') && { stepMs: fields.number('stepMs') },
      ...fields.has('fails') && { fails: fields.text('fails') as RailSettings['fails'] },
    }
    if (railSettings.get(1))
      railSettings.change(1, settings)
    else
      railSettings.add({ ...settings, id: 1 })
  })
  /** Links a railway account with verified adult passengers. */
  open.post('/dev/trains/link', ({ fields }): FrequentPassenger[] => linkSampleRailAccount(fields.number('uid'), fields.list<string>('passengers', [])))
  /** Marks the text message that the railway waits for as sent. */
  open.post('/dev/trains/sms', ({ fields }) => {
    smsChecks.all().filter(({ code }) => code === fields.text('code')).forEach(({ id }) => smsChecks.change(id, { sent: true }))
  })
}
