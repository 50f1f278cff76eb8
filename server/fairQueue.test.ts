/*
 * Checks that senders take turns in `runFairly`, and that an overlong queue refuses more work.
 */
import { expect, it } from 'vitest'
import { runFairly } from './fairQueue'

it('makes an address with many requests wait without delaying others', async () => {
  const done: string[] = []
  const work = (address: string) => runFairly(address, async () => {
    await new Promise(resolve => setTimeout(resolve, 1))
    done.push(address)
  })
  const many = Array.from({ length: 100 }, () => work('many'))
  await work('one')
  expect(done.length).toBeLessThan(10)
  await Promise.all(many)
  // Nothing starts during this synchronous loop, so all 1000 wait and the next ten are refused.
  for (let at = 0; at < 1000; at++)
    work('many')
  await expect(Promise.all(Array.from({ length: 10 }, () => work('many')))).rejects.toThrow('操作过于频繁')
  await work('one')
})
