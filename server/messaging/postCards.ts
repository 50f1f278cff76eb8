import type { Dynamic } from '../world/dynamics'
import { tryParseJson } from '@/common/json'
import { pickFieldsFromJson } from '@/common/schema'
import { parseDynamicVideo } from '@/wire/dynamics'
import { FORMAT } from '@/wire/formats'
import { MAX_TEXT_LENGTH } from '../fields'
import { Refusal } from '../refusal'
import { dynamics, maySeeDynamic } from '../world/dynamics'
import { nameOf } from '../world/people'

const textOnlyCard = (title: string) => ({ type: 'arr', title, content: [] })

const fullCard = ({ type, text, content }: Readonly<Dynamic>) =>
  ({ type, title: text, content: type === 'video' ? parseDynamicVideo(content[0]) : content })

/**
 * Rebuilds the card of a shared post from the stored post, so that a sender can't forge it. If the post was deleted, or
 * a reader may not see it, the card has only a notice.
 */
function rebuildPostCard(card: string, readers: number[]): string {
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

/** Maximum number of cards in a message, because each has to be checked for every reader */
const MAX_CARDS = 100

export const canContainPostCards = (format: number) => format === FORMAT.dynamic || format === FORMAT.record

/**
 * Rebuilds a message that is a card, or a chat record that contains cards or further records. Records can't be nested
 * deeply: each level is JSON within JSON, which makes the text much longer.
 */
export function rebuildPostCards(message: { format: number, content: string }, readers: number[]): string {
  let cards = 0
  function rebuild(format: number, content: string): string {
    if (format === FORMAT.dynamic) {
      if (++cards > MAX_CARDS)
        throw new Refusal('内容过长')
      return rebuildPostCard(content, readers)
    }
    const record = format === FORMAT.record ? tryParseJson<{ list?: unknown }>(content) : undefined
    if (!Array.isArray(record?.list))
      return content
    const list = record.list.map((entry) => {
      const recorded = tryParseJson<{ format?: unknown, content?: unknown }>(entry)
      return typeof recorded?.content === 'string' ? { ...recorded, content: rebuild(Number(recorded.format), recorded.content) } : entry
    })
    return JSON.stringify({ ...record, list })
  }
  const rebuilt = rebuild(message.format, message.content)
  if (rebuilt.length > MAX_TEXT_LENGTH)
    throw new Refusal('内容过长')
  return rebuilt
}
