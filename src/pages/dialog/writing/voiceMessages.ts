import { uniqueName } from '@/common/ids'
import { soundExtension } from '@/platform/recorder'
import { FORMAT } from '@/wire/formats'
import { saveForUpload } from './media'

/** Returns a function that sends a recording. The recording is saved first, so that it isn't lost without a network. */
export const createVoiceSender = (send: (format: number, content: string) => Promise<void>) =>
  async (sound: Blob, length: number): Promise<void> => {
    const file = uniqueName() + soundExtension(sound)
    if (await saveForUpload([{ name: file, file: sound }]))
      await send(FORMAT.voice, JSON.stringify({ file, length }))
  }
