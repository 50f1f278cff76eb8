import type { Dynamic } from '../world/dynamics'
import { pickFieldsFromJson } from '@/common/schema'
import { parseDynamicVideo } from '@/wire/dynamics'
import { dynamics, maySeeDynamic } from '../world/dynamics'
import { nameOf } from '../world/people'

const textOnlyCard = (title: string) => ({ type: 'arr', title, content: [] })

const fullCard = ({ type, text, content }: Readonly<Dynamic>) =>
  ({ type, title: text, content: type === 'video' ? parseDynamicVideo(content[0]) : content })

/**
 * Rebuilds the card of a shared post from the stored post, so that a sender can't forge it. If the post was deleted, or
 * a reader may not see it, the card has only a notice.
 */
export function rebuildPostCard(card: string, readers: number[]): string {
  const { id, uid = 0 } = pickFieldsFromJson(card, { id: 'number', uid: 'number' }) ?? {}
  if (!id)
    return card
  const post = dynamics.get(id)
  const author = post?.uid ?? uid
  const isVisible = post && readers.every(reader => maySeeDynamic(post, reader))
  if (isVisible && !post.isForwarded)
    dynamics.change(id, { isForwarded: true })
  return JSON.stringify({ id, uid: author, username: nameOf(author), ...isVisible ? fullCard(post) : textOnlyCard(post ? '该动态仅部分人可见' : '该动态已删除') })
}
