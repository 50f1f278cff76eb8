import { expect, it, vi } from 'vitest'
import { startSoundRecording } from './recorder'

it('releases the microphone when recording isn\'t possible', async () => {
  const stop = vi.fn()
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: async () => ({ getTracks: () => [{ stop }] }) } })
  vi.stubGlobal('MediaRecorder', class {
    static isTypeSupported = () => false
    constructor() {
      throw new DOMException('', 'NotSupportedError')
    }
  })
  await expect(startSoundRecording()).rejects.toThrow()
  expect(stop).toHaveBeenCalledOnce()
})
