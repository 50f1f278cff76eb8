import type { Call, Routes } from '../kernel'
import type { Dynamic } from '../world/dynamics'
import type { Interaction } from '../world/interactions'
import type { DynamicListPage } from '@/wire/dynamics'
import type { InteractionNotice } from '@/wire/interaction'
import { readVideo } from '@/wire/dynamics'
import { avatarOf, originOf } from '../files/addresses'
import { Refusal } from '../refusal'
import { comments, findCommentLike } from '../world/dynamicComments'
import { findDynamic, maySeeDynamic } from '../world/dynamics'
import { interactions, interactionsOf } from '../world/interactions'
import { areApart, nameOf } from '../world/people'

const PAGE = 20

/** A post that the actor no longer sees is gone for him. */
function seenPost(dynamicId: number | undefined, { actor }: Call): Readonly<Dynamic> | undefined {
  const dynamic = findDynamic(dynamicId ?? 0)
  return dynamic && maySeeDynamic(dynamic, actor.id) ? dynamic : undefined
}

function coverOf(dynamic: Readonly<Dynamic> | undefined, call: Call): Pick<InteractionNotice['messageInteractContent'], 'cover' | 'coverType'> {
  if (!dynamic || dynamic.type === 'arr')
    return { cover: dynamic?.text ?? '', coverType: 'arr' }
  const [first] = dynamic.content
  const cover = dynamic.type === 'video' ? readVideo(first)?.path ?? '' : first
  return { cover: cover.startsWith('/') ? originOf(call) + cover : cover, coverType: dynamic.type }
}

function shown({ id, uid, from, type, childType, dynamicId, commentId, commentContent, commentParentId, createTime }: Readonly<Interaction>, call: Call): InteractionNotice {
  const dynamic = seenPost(dynamicId, call)
  const isGone = !!commentId && !comments.get(commentId)
  return {
    id,
    type,
    childType,
    createTime,
    businessId: dynamicId ?? 0,
    momentUserId: dynamic?.uid ?? 0,
    momentIsDel: dynamicId && !dynamic ? 1 : 0,
    commentIsDel: isGone,
    isCommentLike: !!commentId && !!findCommentLike(call.actor.id, commentId),
    messageInteractContent: {
      sendUserId: from,
      sendUserName: nameOf(from),
      sendUserAvatar: avatarOf(call, from),
      receiveUserAvatar: avatarOf(call, uid),
      commentId,
      commentParentId,
      commentContent: isGone ? '' : commentContent,
      ...coverOf(dynamic, call),
    },
  }
}

export function interaction(route: Routes) {
  route.get('/messageInteract/interactList', (call): DynamicListPage<InteractionNotice> => {
    const type = call.fields.number('type', 0)
    const all = interactionsOf(call.actor.id).filter(one => (!type || one.type === type) && !areApart(one.from, call.actor.id)).sort((one, other) => other.id - one.id)
    const currentPage = call.fields.number('currentPage', 1)
    return { currentPage, totalElements: all.length, content: all.slice((currentPage - 1) * PAGE, currentPage * PAGE).map(one => shown(one, call)) }
  })
  route.get('/messageInteract/interactDel', ({ fields, actor }) => {
    const notice = interactions.get(fields.number('interactId'))
    if (notice?.uid !== actor.id)
      throw new Refusal('该消息已删除')
    interactions.remove(notice.id)
  })
}
