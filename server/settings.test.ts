/*
 * Checks which keys `ensureBuildHasServerKey` accepts with and without the address of another
 * server.
 */
import { expect, it, vi } from 'vitest'
import { ensureBuildHasServerKey, getOrCreateAesKey } from './settings'

it('builds no app for another server with this machine\'s own key', () => {
  const made = getOrCreateAesKey()
  // Without the variable, the key in `.env.local` counts as this machine's own.
  vi.stubEnv('VITE_AES_KEY', undefined)
  const VITE_BASE_URL = 'https://im.example.com'
  expect(() => ensureBuildHasServerKey({ VITE_AES_KEY: made })).not.toThrow()
  expect(() => ensureBuildHasServerKey({ VITE_BASE_URL, VITE_AES_KEY: 'of-that-server-1' })).not.toThrow()
  // Covers the local key, a missing one and one of the wrong length.
  for (const VITE_AES_KEY of [made, '', 'short'])
    expect(() => ensureBuildHasServerKey({ VITE_BASE_URL, VITE_AES_KEY })).toThrow('VITE_AES_KEY')
})
