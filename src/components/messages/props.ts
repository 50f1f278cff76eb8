import type { MessageRow } from '@/data/types'

export interface MessageProps {
  row: MessageRow
  /** The user wrote it. */
  own: boolean
}
