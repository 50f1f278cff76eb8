import type { OwnDevices } from './ownMedia'
import { toast } from '@/frame/overlays'
import { canCaptureScreen } from '@/platform/capture'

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

export async function shareScreen(devices: OwnDevices): Promise<void> {
  if (devices.media.isSharing)
    return devices.stopSharing()
  if (!canCaptureScreen())
    return toast('当前设备不支持共享桌面')
  // A choice that the user cancels needs no message.
  await devices.share().catch(error => console.debug('screen', error))
}
