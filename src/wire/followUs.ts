import type { Infer } from '@/common/schema'
import { name, record, text } from '@/common/schema'
/** One of the operator's accounts on social networks, with its icon and QR code */
export const socialAccount = record({
  name,
  iconImg: text,
  qrImg: text,
})
export type SocialAccount = Infer<typeof socialAccount>
