import { createRandomId } from '@/common/ids'
import { getSoundFileExtension } from '@/platform/recorder'
import { FORMAT } from '@/wire/formats'
import { saveForUploadOrToast } from './media'

/**
 * Returns a function that sends a voice recording. The recording is saved on this device first, so that it isn't lost
 * without a network.
 */
export const createVoiceRecordingSender = (send: (format: number, content: string) => Promise<void>) =>
  async (sound: Blob, length: number): Promise<void> => {
    const file = createRandomId() + getSoundFileExtension(sound)
    if (await saveForUploadOrToast([{ name: file, file: sound }]))
      await send(FORMAT.voice, JSON.stringify({ file, length }))
  }
