import type { Routes } from '../../kernel'
import type { RailSettings } from '../../world/trains'
import type { FrequentPassenger } from '@/wire/trains'
import { linkSampleRailAccount } from '../../trains/passengers'
import { railSettings, smsChecks } from '../../world/trains'

const DEFAULTS: Omit<RailSettings, 'id'> = { stepMs: 3000, fails: '' }

export function railwayPanelRoutes({ open }: Routes) {
  open.get('/dev/trains', () => ({ ...DEFAULTS, ...railSettings.get(1), checks: smsChecks.all().filter(({ sent }) => !sent) }))
  /**
   * Sets how the simulated railway behaves. `stepMs`: how long each step takes. `fails`: the step ("hold", "issue" or
   * "refund") that fails the next time.
   */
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
  /** Links a sample railway account to a user, with verified adult passengers of the given names. */
  open.post('/dev/trains/link', ({ fields }): FrequentPassenger[] => linkSampleRailAccount(fields.number('uid'), fields.list<string>('passengers', [])))
  /** Simulates that a passenger has sent the text message with which the railway verifies a telephone number. */
  open.post('/dev/trains/sms', ({ fields }) => {
    smsChecks.all().filter(({ code }) => code === fields.text('code')).forEach(({ id }) => smsChecks.change(id, { sent: true }))
  })
}
