import { outboxUrlOf } from '../files/outbox'
import { serverUrlOfChatFile } from './media'

/**
 * Returns the URL to display a message's file from: this device's copy if the user sent the file and it's still stored
 * here, otherwise the server's. Empty while the storage is being searched. `fallbackName`: the full picture, displayed
 * if the app was closed before it had created the thumbnail.
 */
export function preferLocalFileUrl(name: string, isOwn: boolean, fallbackName = ''): string {
  const localUrl = (fileName: string) => isOwn ? outboxUrlOf(fileName) : ''
  const local = localUrl(name)
  const displayedUrl = local === '' && fallbackName ? localUrl(fallbackName) : local
  return displayedUrl === undefined ? '' : displayedUrl || serverUrlOfChatFile(name)
}
