import { localUrlOf } from '../files/outbox'
import { chatFileUrl } from './media'

/**
 * Returns the URL to display a message's file from. The user's own files come from this device if it still has them;
 * empty while it's checking. `instead`: the full picture, used when the app was closed before it had created the
 * thumbnail.
 */
export function displayedFileUrl(name: string, own: boolean, instead = ''): string {
  const localUrl = (one: string) => own ? localUrlOf(one) : ''
  const local = localUrl(name)
  const shown = local === '' && instead ? localUrl(instead) : local
  return shown === undefined ? '' : shown || chatFileUrl(name)
}
