/*
 * Expects 5 and "abc" to become "?5abc" over HTTPS, and nothing to be appended over HTTP.
 */
import { expect, it } from 'vitest'
import { gameAddress } from './gameAddress'

it('hands the token to the game site over a safe connection only', () => {
  expect(gameAddress('https://games.example/play', 5, 'abc')).toBe('https://games.example/play?5abc')
  expect(gameAddress('http://games.example/play', 5, 'abc')).toBe('http://games.example/play')
})
