/*
 * Schema for an app version and its inferred type; neither field is optional.
 */
import type { Infer } from '@/common/schema'
import { number, record, text } from '@/common/schema'

export const appVersion = record({
  versionCode: number,
  versionName: text,
})
export type AppVersion = Infer<typeof appVersion>
