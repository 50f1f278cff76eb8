import { isRefusedWith } from '@/api/client'
import { isNativeApp } from '@/platform/platform'
import { postJsonToExternalUrl } from '@/platform/postJsonToExternalUrl'

const NOT_FOUND = 404

/**
 * Sends a message to the webhook of a group robot or an official account, only once, and returns the response. Phones
 * send it directly. Browsers often can't, so `relay` sends it through this app's server, if that server supports it.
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
  return postJsonToExternalUrl(address, message)
}
