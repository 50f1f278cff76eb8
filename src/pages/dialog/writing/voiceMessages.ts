import { createRandomId } from '@/common/ids'
import { getSoundFileExtension } from '@/platform/recorder'
import { FORMAT } from '@/wire/formats'
import { saveForUploadOrToast } from './media'

/**
 * Sends a voice recording with `send`. The recording is saved on this device first, so that it isn't lost without a
 * network.
 */
export async function sendVoiceRecording(send: (format: number, content: string) => Promise<void>, sound: Blob, length: number): Promise<void> {
  const file = createRandomId() + getSoundFileExtension(sound)
  if (await saveForUploadOrToast([{ name: file, file: sound }]))
    await send(FORMAT.voice, JSON.stringify({ file, length }))
}
