import { shallowReactive } from 'vue'
import { findUnsent } from '@/data/messages/history'
import { packParcels, sendParcels, tidyOutbox } from '../files/outbox'
import { BUCKET, filesOf } from './media'

/** How much of a message's files has left, from 0 to 1, by the message's name */
export const uploading = shallowReactive(new Map<string, number>())

/** Makes a message's files ready to leave, also while others travel. Answers what brings those to the server that it doesn't have yet. */
export function prepareUpload(uuid: string, files: string[]): (signal: AbortSignal) => Promise<void> {
  uploading.set(uuid, 0)
  let packed: ReturnType<typeof packParcels> | undefined = packParcels(files)
  packed.catch(() => {})
  return async (signal) => {
    try {
      await sendParcels(BUCKET, await (packed ?? packParcels(files)), share => uploading.set(uuid, share), signal)
    }
    finally {
      // Some may have arrived: another try begins with what is left.
      packed = undefined
      uploading.delete(uuid)
    }
  }
}

/** Files of messages that were deleted before they left aren't wanted any more. */
export const tidyFiles = (): Promise<void> => tidyOutbox(async () => new Set((await findUnsent()).flatMap(filesOf)))
