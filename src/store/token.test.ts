/*
 * Fills the account list up to its limit, updates one entry and adds an eleventh, to show that a
 * known id keeps its position while a new one pushes out the first.
 */
import { expect, it } from 'vitest'
import { getItem } from './cache'
import { setUserAll } from './token'
import '@/data/testAccount'

it('saves at most ten accounts and replaces the oldest', () => {
  const remember = (id: number, token = 'a') => setUserAll({ id, name: `${id}`, telephone: '', token })
  const known = () => getItem('userAll')!.map(({ id, token }) => `${id}${token}`).join(' ')
  for (let id = 1; id <= 10; id++)
    remember(id)
  remember(3, 'b')
  expect(known()).toBe('1a 2a 3b 4a 5a 6a 7a 8a 9a 10a')
  remember(11)
  expect(known()).toBe('2a 3b 4a 5a 6a 7a 8a 9a 10a 11a')
})
