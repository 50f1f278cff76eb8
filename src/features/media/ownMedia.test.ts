import { beforeEach, expect, it, vi } from 'vitest'
import { capture } from '@/platform/capture'
import { OwnDevices } from './ownMedia'

vi.mock('@/platform/capture')
vi.mock('@/platform/inBack', () => ({ goOnInBack: () => () => {} }))

interface Device {
  kind: string
  isOpen: boolean
}

/** Devices that take their time, as after a question to the user: each opens when the test says so. */
const opening: { device: Device, opens: () => void }[] = []
beforeEach(() => {
  opening.length = 0
  vi.mocked(capture).mockImplementation(wish => new Promise((resolve) => {
    const device = { kind: wish.sound ? 'audio' : 'video', isOpen: true, stop: () => void (device.isOpen = false) }
    opening.push({ device, opens: () => resolve([device as unknown as MediaStreamTrack]) })
  }))
})

it.each<[string, (own: OwnDevices) => Promise<void>, (own: OwnDevices) => unknown]>([
  ['a camera', own => own.setCamera(true), own => own.setCamera(false)],
  ['a microphone', own => own.setMicrophone(true), own => own.setMicrophone(false)],
  ['a microphone that isn\'t needed any more', own => own.setMicrophone(true), own => own.closeMicrophone()],
])('closes %s that is still about to open', async (_, open, close) => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = open(own)
  const closed = close(own)
  opening[0].opens()
  await Promise.all([opened, closed])
  expect(opening[0].device.isOpen).toBe(false)
  expect(own.media).toMatchObject({ isCameraOn: false, isMicrophoneOn: false, picture: undefined, sound: undefined })
})

it('opens a camera again that was closed too soon', async () => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = own.setCamera(true)
  own.setCamera(false)
  own.setCamera(true)
  opening[0].opens()
  await opened
  expect(own.media.isCameraOn).toBe(true)
})
