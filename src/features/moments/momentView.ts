import type { MomentMedia, MomentSpot } from './momentMedia'
import type { StoredMoment } from '@/data/moments'
import type { CommentRow } from '@/data/types'
import { LIKE } from '@/wire/moment'
import { ownLikeOf } from './momentActions'
import { parseMomentMedia, parseMomentSpot } from './momentMedia'

/** A moment with its fields parsed for display */
export interface MomentView {
  media: MomentMedia
  spot?: MomentSpot
  /** All comments and replies, including deleted ones, but no likes */
  entries: CommentRow[]
  /** The comments and replies to display. A deleted comment is included only if it has replies. */
  lines: CommentRow[]
  likes: CommentRow[]
  liked: boolean
}

export function createMomentView(moment: StoredMoment): MomentView {
  const entries = moment.commentList.filter(({ type }) => type !== LIKE)
  return {
    media: parseMomentMedia(moment),
    spot: parseMomentSpot(moment),
    entries,
    lines: entries.filter(({ deleted, id }) => !deleted || entries.some(({ parentId }) => parentId === id)),
    likes: moment.commentList.filter(({ type, deleted }) => type === LIKE && !deleted),
    liked: !!ownLikeOf(moment),
  }
}
