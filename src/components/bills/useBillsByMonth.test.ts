/*
 * Checks that entries sharing an id all stay in their month, in the order of the page.
 */
import { expect, it } from 'vitest'
import { effectScope } from 'vue'
import { useBillsByMonth } from './useBillsByMonth'

it.each(['1 1 1', '1 2 3'])('shows each of several identical refunds (%s)', async (ids) => {
  const refunds = ids.split(' ').map(id => ({ id, text: `退款 ${id}` }))
  const bills = effectScope().run(() => useBillsByMonth(async () => ({ data: { content: [{ time: '2027-01', gfLogVoList: refunds }] } }), ({ id }) => id))!
  // `useBillsByMonth` has already called `restart` itself; this second call is the one that can be
  // awaited.
  await bills.list.restart()
  expect(bills.months.value).toEqual([{ time: '2027-01', entries: refunds }])
})
