import type { Dynamic } from '../world/dynamics'
import { readFields } from '@/common/read'
import { readVideo } from '@/wire/dynamics'
import { findDynamic, maySeeDynamic } from '../world/dynamics'
import { nameOf } from '../world/people'

const onlyWords = (title: string) => ({ type: 'arr', title, content: [] })

const whole = ({ type, text, content }: Readonly<Dynamic>) =>
  ({ type, title: text, content: type === 'video' ? readVideo(content[0]) : content })

/**
 * The card of a post says what the post says, whatever the one who hands it on has written there, and it says so only
 * where everybody may see the post.
 */
export function trueCard(card: string, readers: number[]): string {
  const { id, uid = 0 } = readFields(card, { id: 'number', uid: 'number' }) ?? {}
  if (!id)
    return card
  const post = findDynamic(id)
  const author = post?.uid ?? uid
  const seen = post && readers.every(reader => maySeeDynamic(post, reader))
  return JSON.stringify({ id, uid: author, username: nameOf(author), ...seen ? whole(post) : onlyWords(post ? '该动态仅部分人可见' : '该动态已删除') })
}
