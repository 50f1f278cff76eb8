import type { OwnDevices } from './ownMedia'
import { toast } from '@/frame/overlays'
import { canCaptureScreen } from '@/platform/capture'
import { isOutOfReach } from '@/platform/permissions'

/** Changes a device while a call goes on. One that can't be had is named, and changes nothing. */
export async function attempt(work: Promise<void>, failure = '设备占用或者没有设备'): Promise<void> {
  try {
    await work
  }
  catch (error) {
    console.debug(failure, error)
    toast(failure)
  }
}

/** Waits until a microphone or camera has opened, or tells the user why it hasn't. */
export async function ensureOpened(name: '麦克风' | '相机', opening: Promise<void>): Promise<void> {
  try {
    await opening
  }
  catch (error) {
    console.debug(name, error)
    // Closed by its owner meanwhile
    if (!(error instanceof DOMException && error.name === 'AbortError'))
      toast(isOutOfReach(error) ? '设备占用或者没有设备' : `已拒绝申请${name}权限`)
  }
}

export async function shareScreen(devices: OwnDevices): Promise<void> {
  if (devices.media.isSharing)
    return devices.stopSharing()
  if (!canCaptureScreen())
    return toast('当前设备不支持共享桌面')
  // A choice that the user cancels needs no message.
  await devices.share().catch(error => console.debug('screen', error))
}
