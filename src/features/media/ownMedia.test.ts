import { beforeEach, expect, it, vi } from 'vitest'
import { captureMicrophoneAndCamera } from '@/platform/mediaCapture'
import { OwnDevices } from './ownMedia'

vi.mock('@/platform/mediaCapture')
vi.mock('@/platform/background', () => ({ keepRunningInBackground: () => () => {} }))

interface Device {
  kind: string
  isOpen: boolean
}

/** Fake devices that open only when the test calls `opens`, as if the user were still being asked for permission */
const opening: { device: Device, opens: () => void }[] = []
beforeEach(() => {
  opening.length = 0
  vi.mocked(captureMicrophoneAndCamera).mockImplementation(wish => new Promise((resolve) => {
    const device = { kind: wish.sound ? 'audio' : 'video', isOpen: true, stop: () => void (device.isOpen = false) }
    opening.push({ device, opens: () => resolve([device as unknown as MediaStreamTrack]) })
  }))
})

it.each<[string, (own: OwnDevices) => Promise<void>, (own: OwnDevices) => unknown]>([
  ['a camera', own => own.setCamera(true), own => own.setCamera(false)],
  ['a camera opened at the start of the call', own => own.open({ microphone: false, camera: true }), own => own.setCamera(false)],
  ['a microphone', own => own.setMicrophone(true), own => own.setMicrophone(false)],
  ['a microphone opened at the start of the call', own => own.open({ microphone: true, camera: false }), own => own.setMicrophone(false)],
  ['a microphone whose call has ended', own => own.setMicrophone(true).catch(() => {}), own => own.close()],
  ['a microphone that is no longer needed', own => own.setMicrophone(true), own => own.closeMicrophone()],
])('closes %s that is still opening', async (_, open, close) => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = open(own)
  const closed = close(own)
  opening[0].opens()
  await Promise.all([opened, closed])
  expect(opening[0].device.isOpen).toBe(false)
  expect(own.media).toMatchObject({ isCameraOn: false, isMicrophoneOn: false, picture: undefined, sound: undefined })
})

it('opens the camera again after it was closed while opening', async () => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = own.setCamera(true)
  own.setCamera(false)
  own.setCamera(true)
  opening[0].opens()
  await opened
  expect(own.media.isCameraOn).toBe(true)
})

it('keeps a microphone silent if the host mutes it before it has opened', async () => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = own.open({ microphone: true, camera: false })
  own.setSilenced(true)
  opening[0].opens()
  await opened
  expect(own.media).toMatchObject({ isMicrophoneOn: true, isSilenced: true, sound: { enabled: false } })
  own.setSilenced(false)
  expect(own.media.sound!.enabled).toBe(true)
})

it.each([
  ['while the same device was opening', { microphone: true, camera: false }, [0, 1]],
  ['while the same device was opening and finished first', { microphone: true, camera: false }, [1, 0]],
  ['while a camera was opening', { microphone: false, camera: true }, [1, 0]],
])('leaves no microphone open after a call in which it was tapped %s', async (_, wish, order) => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const all = [own.open(wish), own.setMicrophone(true)]
  order.forEach(one => opening[one].opens())
  await Promise.all(all)
  expect(own.media).toMatchObject({ isMicrophoneOn: true, sound: { isOpen: true } })
  own.close()
  expect(opening.filter(({ device }) => device.isOpen)).toEqual([])
})

it('opens the microphone that was tapped just before the call opened its camera', async () => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const all = [own.setMicrophone(true), own.open({ microphone: false, camera: true })]
  opening.forEach(({ opens }) => opens())
  await Promise.all(all)
  expect(own.media).toMatchObject({ isMicrophoneOn: true, isCameraOn: true })
})

it('shows an unplugged microphone as off, and can open another one', async () => {
  const own = new OwnDevices({ width: 360, height: 640 })
  const opened = own.setMicrophone(true)
  opening[0].opens()
  await opened
  own.media.sound!.onended?.(new Event('ended'))
  expect(own.media).toMatchObject({ isMicrophoneOn: false, sound: undefined })
  const again = own.setMicrophone(true)
  opening[1].opens()
  await again
  expect(own.media.sound).toBe(opening[1].device)
})
