import { localAddress } from '../files/outbox'
import { addressOfFile } from './media'

/** Where a file of a message is shown from. The user's own come from this device as long as it has them; empty while it looks. */
export function shownAddress(name: string, own: boolean): string {
  const local = own ? localAddress(name) : ''
  return local === undefined ? '' : local || addressOfFile(name)
}
