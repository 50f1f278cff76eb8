import { uniqueName } from '@/common/ids'
import { soundExtension } from '@/platform/recorder'
import { FORMAT } from '@/wire/formats'
import { keep } from './media'

/** What was said is said only once: it stands in the chat at once, and waits here when it can't leave. */
export const useSpeaking = (send: (format: number, content: string) => Promise<void>) =>
  async (sound: Blob, length: number): Promise<void> => {
    const file = uniqueName() + soundExtension(sound)
    if (await keep([{ name: file, file: sound }]))
      await send(FORMAT.voice, JSON.stringify({ file, length }))
  }
