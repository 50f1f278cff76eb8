import type { MessageRow } from '@/data/types'

export interface MessageProps {
  row: MessageRow
  /** Whether the user has sent the message */
  own: boolean
}
