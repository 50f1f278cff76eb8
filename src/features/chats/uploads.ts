import { shallowReactive } from 'vue'
import { findUnsent } from '@/data/messages/history'
import { cleanUpOutbox, prepareOutgoingFiles, uploadOutgoingFiles } from '../files/outbox'
import { CHAT_BUCKET, filesOfMessage } from './media'

/** Upload progress of messages with files, from 0 to 1, by the message's `uuid` */
export const uploadProgress = shallowReactive(new Map<string, number>())

/**
 * Prepares a message's files at once, while others are still uploading. Returns the function that uploads the files
 * that the server doesn't have.
 */
export function prepareUpload(uuid: string, files: string[]): (signal: AbortSignal) => Promise<void> {
  uploadProgress.set(uuid, 0)
  let prepared: ReturnType<typeof prepareOutgoingFiles> | undefined = prepareOutgoingFiles(files)
  prepared.catch(() => {})
  return async (signal) => {
    try {
      await uploadOutgoingFiles(CHAT_BUCKET, await (prepared ?? prepareOutgoingFiles(files)), share => uploadProgress.set(uuid, share), signal)
    }
    finally {
      // Some files may have been uploaded: a retry prepares only the rest.
      prepared = undefined
      uploadProgress.delete(uuid)
    }
  }
}

/** Deletes prepared files whose messages were deleted before sending. */
export const deleteUnusedUploads = (): Promise<void> => cleanUpOutbox(async () => new Set((await findUnsent()).flatMap(filesOfMessage)))
