import { expect, it, vi } from 'vitest'
import { ensureAesKeyForBuild, getOrCreateAesKey } from './settings'

it('builds no app for another server with this machine\'s own key', () => {
  const made = getOrCreateAesKey()
  vi.stubEnv('VITE_AES_KEY', undefined)
  const VITE_BASE_URL = 'https://im.example.com'
  expect(() => ensureAesKeyForBuild({ VITE_AES_KEY: made })).not.toThrow()
  expect(() => ensureAesKeyForBuild({ VITE_BASE_URL, VITE_AES_KEY: 'of-that-server-1' })).not.toThrow()
  for (const VITE_AES_KEY of [made, '', 'short'])
    expect(() => ensureAesKeyForBuild({ VITE_BASE_URL, VITE_AES_KEY })).toThrow('VITE_AES_KEY')
})
