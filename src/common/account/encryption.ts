import AES from 'crypto-js/aes'
import Utf8 from 'crypto-js/enc-utf8'
import ECB from 'crypto-js/mode-ecb'
import { siteinfo } from '@/config/siteinfo'

/** Encrypts telephone numbers, passwords and tokens for requests that require it: AES in ECB mode, as Base64. */
export function get_encryption(text: string, key: string = siteinfo.aesKey): string {
  return AES.encrypt(text, Utf8.parse(key), { mode: ECB }).toString()
}
