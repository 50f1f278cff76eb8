import type { OwnDevices } from './ownMedia'
import { toast } from '@/frame/overlays'
import { canCaptureScreen } from '@/platform/mediaCapture'
import { isDeviceUnavailableError } from '@/platform/permissions'

/** Whether the call or broadcast ended while the device was opening, which needs no message */
const isAborted = (error: unknown) => error instanceof DOMException && error.name === 'AbortError'

/**
 * Waits until the front or back camera has replaced the other one. If that fails, shows a message instead of rejecting.
 */
export async function toastIfCameraNotSwitched(switching: Promise<void>): Promise<void> {
  try {
    await switching
  }
  catch (error) {
    console.debug('camera', error)
    if (!isAborted(error))
      toast('无法切换摄像头')
  }
}

/**
 * Waits until a microphone or camera has opened. If that fails, shows the reason instead of rejecting, so the caller
 * must check whether the device is open.
 */
export async function toastIfDeviceNotOpened(name: '麦克风' | '相机', opening: Promise<void>): Promise<void> {
  try {
    await opening
  }
  catch (error) {
    console.debug(name, error)
    if (!isAborted(error))
      toast(isDeviceUnavailableError(error) ? '设备占用或者没有设备' : `已拒绝申请${name}权限`)
  }
}

export async function shareScreen(devices: OwnDevices): Promise<void> {
  if (devices.media.isSharing)
    return devices.stopSharing()
  if (!canCaptureScreen())
    return toast('当前设备不支持共享桌面')
  // Cancelling the screen picker needs no message.
  await devices.share().catch(error => console.debug('screen', error))
}
