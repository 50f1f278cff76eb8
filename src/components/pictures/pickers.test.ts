import { expect, it, vi } from 'vitest'

const CAMERA = 0
const ALBUM = 1

/**
 * Simulates a phone on which the camera permission was refused, and a user who picks one picture from the camera or the
 * album (`way`). Returns how many pictures the app receives.
 */
async function pickWithoutCamera(shell: 'android' | 'ios', way: number): Promise<number> {
  vi.resetModules()
  vi.doMock('@/platform/platform', () => ({ platform: shell, isNativeApp: true, get_appType: () => 5 }))
  vi.doMock('@/frame/overlays', () => ({ showActionSheet: async () => way, toast: () => {} }))
  vi.doMock('@/frame/navigation', () => ({ openPageForResult: async () => {} }))
  vi.doMock('@/platform/pickFiles', () => ({ canOpenCamera: true, pickFiles: async () => [new File(['a'], 'a.jpg', { type: 'image/jpeg' })] }))
  vi.doMock('@capacitor/camera', () => {
    const states = async () => ({ camera: 'denied', photos: 'prompt' })
    return { Camera: { checkPermissions: states, requestPermissions: states } }
  })
  const { camera_album } = await import('./pickers')
  return (await camera_album(2)).length
}

it('lets iPhone users who refused the camera pick pictures from the album', async () => {
  expect([await pickWithoutCamera('ios', ALBUM), await pickWithoutCamera('ios', CAMERA), await pickWithoutCamera('android', ALBUM)]).toEqual([1, 0, 0])
})
