import { refusedWith } from '@/api/client'
import { postOutside } from '@/platform/postOutside'
import { onPhone } from '@/platform/shell'

const UNKNOWN = 404

/**
 * Brings a message to an address that isn't ours, once, and answers what comes back. A phone posts there by itself.
 * A browser may not post to every host: there our server does it, where it knows how.
 */
export async function tellWebhook(address: string, message: object, relay: () => Promise<unknown>): Promise<unknown> {
  if (!onPhone) {
    try {
      return await relay()
    }
    catch (error) {
      if (!refusedWith(error, UNKNOWN))
        throw error
    }
  }
  return postOutside(address, message)
}
