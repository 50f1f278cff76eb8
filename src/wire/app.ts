import type { Read } from '@/common/read'
import { number, record, text } from '@/common/read'

export const appVersion = record({
  versionCode: number,
  versionName: text,
})
export type AppVersion = Read<typeof appVersion>
