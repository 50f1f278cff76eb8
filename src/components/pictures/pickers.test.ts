import { expect, it, vi } from 'vitest'

const CAMERA = 0
const ALBUM = 1

/** A phone whose owner has said no to the camera for good. He chooses first how the picture comes, then nothing else. */
async function chooses(shell: 'android' | 'ios', way: number): Promise<number> {
  vi.resetModules()
  vi.doMock('@/platform/shell', () => ({ shell, onPhone: true, get_appType: () => 5 }))
  vi.doMock('@/frame/overlays', () => ({ chooseAction: async () => way, toast: () => {} }))
  vi.doMock('@/frame/navigation', () => ({ jump_url: () => {} }))
  vi.doMock('@/platform/camera', () => ({ opensCamera: true, pickFiles: async () => [new File(['a'], 'a.jpg', { type: 'image/jpeg' })] }))
  vi.doMock('@capacitor/camera', () => {
    const states = async () => ({ camera: 'denied', photos: 'prompt' })
    return { Camera: { checkPermissions: states, requestPermissions: states } }
  })
  const { camera_album } = await import('./pickers')
  return (await camera_album(2)).length
}

it('gives pictures of the album to who has refused the camera on an iPhone', async () => {
  expect([await chooses('ios', ALBUM), await chooses('ios', CAMERA), await chooses('android', ALBUM)]).toEqual([1, 0, 0])
})
