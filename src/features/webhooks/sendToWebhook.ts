import { isRefusedWith } from '@/api/client'
import { isNativeApp } from '@/platform/platform'
import { postToExternalUrl } from '@/platform/postToExternalUrl'

const NOT_FOUND = 404

/**
 * Sends a message to another server's web address, once, and returns the response. Phones send it directly. Browsers
 * may not, so this app's server relays it if it supports that.
 */
export async function sendToWebhook(address: string, message: object, relay: () => Promise<unknown>): Promise<unknown> {
  if (!isNativeApp) {
    try {
      return await relay()
    }
    catch (error) {
      if (!isRefusedWith(error, NOT_FOUND))
        throw error
    }
  }
  return postToExternalUrl(address, message)
}
