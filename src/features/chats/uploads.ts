import { shallowReactive } from 'vue'
import { findUnsentMessageContents } from '@/data/messages/history'
import { cleanUpOutbox, moveFilesToServer, prepareStoredFilesForUpload } from '../files/outbox'
import { CHAT_BUCKET, fileNamesOfMessage } from './media'

/** Upload progress of messages with files, from 0 to 1, by the message's `uuid` */
export const uploadProgress = shallowReactive(new Map<string, number>())

/**
 * Starts to prepare a message's files at once, while other messages' files are still uploading. Returns the function
 * that uploads those that the server doesn't have.
 */
export function createMessageUploader(uuid: string, files: string[]): (signal: AbortSignal) => Promise<void> {
  uploadProgress.set(uuid, 0)
  let prepared: ReturnType<typeof prepareStoredFilesForUpload> | undefined = prepareStoredFilesForUpload(files)
  prepared.catch(() => {})
  return async (signal) => {
    try {
      await moveFilesToServer(CHAT_BUCKET, await (prepared ?? prepareStoredFilesForUpload(files)), share => uploadProgress.set(uuid, share), signal)
    }
    finally {
      // If only some files were uploaded, a retry prepares the rest again.
      prepared = undefined
      uploadProgress.delete(uuid)
    }
  }
}

/** Deletes the stored files of messages that were deleted before sending, and old thumbnails. */
export const deleteUnusedOutgoingFiles = (): Promise<void> => cleanUpOutbox(async () => new Set((await findUnsentMessageContents()).flatMap(fileNamesOfMessage)))
