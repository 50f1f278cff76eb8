import { localAddress } from '../files/outbox'
import { addressOfFile } from './media'

/**
 * Where a file of a message is shown from. The user's own come from this device as long as it has them; empty while it
 * looks. `instead` is what to show when the app ended before it had made the small copy.
 */
export function shownAddress(name: string, own: boolean, instead = ''): string {
  const here = (one: string) => own ? localAddress(one) : ''
  const local = here(name)
  const shown = local === '' && instead ? here(instead) : local
  return shown === undefined ? '' : shown || addressOfFile(name)
}
