/*
 * Checks that type and token are joined without a separator, and that an HTTP address stays
 * unchanged.
 */
import { expect, it } from 'vitest'
import { createGameUrl } from './createGameUrl'

it('sends the token to the game site only over HTTPS', () => {
  expect(createGameUrl('https://games.example/play', 5, 'abc')).toBe('https://games.example/play?5abc')
  expect(createGameUrl('http://games.example/play', 5, 'abc')).toBe('http://games.example/play')
})
