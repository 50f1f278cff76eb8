import { createDecipheriv } from 'node:crypto'
import { Refusal } from '../refusal'
import { getOrCreateAesKey } from '../settings'

/** Decrypts a text that the app encrypted with the key that it shares with the server; throws if that fails. */
export function decrypt(text: string): string {
  try {
    const cipher = createDecipheriv('aes-128-ecb', getOrCreateAesKey(), null)
    return cipher.update(text, 'base64', 'utf8') + cipher.final('utf8')
  }
  catch {
    throw new Refusal('请求有误，请更新应用后重试', 400)
  }
}
