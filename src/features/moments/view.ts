import type { Media, Spot } from './media'
import type { StoredMoment } from '@/data/moments'
import type { CommentRow } from '@/data/types'
import { LIKE } from '@/wire/moment'
import { ownLike } from './entries'
import { readMedia, readSpot } from './media'

/** A moment as pages show it */
export interface MomentView {
  media: Media
  spot?: Spot
  /** Comments and replies, also those that were taken back */
  entries: CommentRow[]
  /** Those that have a line: one that was taken back only while there are replies to it */
  lines: CommentRow[]
  likes: CommentRow[]
  /** The user likes it. */
  liked: boolean
}

export function viewOf(moment: StoredMoment): MomentView {
  const entries = moment.commentList.filter(({ type }) => type !== LIKE)
  return {
    media: readMedia(moment),
    spot: readSpot(moment),
    entries,
    lines: entries.filter(({ deleted, id }) => !deleted || entries.some(({ parentId }) => parentId === id)),
    likes: moment.commentList.filter(({ type, deleted }) => type === LIKE && !deleted),
    liked: !!ownLike(moment),
  }
}
