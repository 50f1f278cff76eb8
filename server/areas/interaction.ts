import type { Call, Routes } from '../kernel'
import type { Interaction } from '../world/interactions'
import type { DynamicListPage } from '@/api/dynamics'
import type { InteractionNotice } from '@/api/interaction'
import { readVideo } from '@/api/dynamics'
import { avatarOf, originOf } from '../files/addresses'
import { Refusal } from '../refusal'
import { comments, findCommentLike } from '../world/dynamicComments'
import { findDynamic } from '../world/dynamics'
import { interactions, interactionsOf } from '../world/interactions'
import { nameOf } from '../world/people'

const PAGE = 20

function coverOf(dynamicId: number | undefined, call: Call): Pick<InteractionNotice['messageInteractContent'], 'cover' | 'coverType'> {
  const dynamic = findDynamic(dynamicId ?? 0)
  if (!dynamic || dynamic.type === 'arr')
    return { cover: dynamic?.text ?? '', coverType: 'arr' }
  const [first] = dynamic.content
  const cover = dynamic.type === 'video' ? readVideo(first)?.path ?? '' : first
  return { cover: cover.startsWith('/') ? originOf(call) + cover : cover, coverType: dynamic.type }
}

function shown({ id, uid, from, type, childType, dynamicId, commentId, commentContent, commentParentId, createTime }: Readonly<Interaction>, call: Call): InteractionNotice {
  const dynamic = findDynamic(dynamicId ?? 0)
  return {
    id,
    type,
    childType,
    createTime,
    businessId: dynamicId ?? 0,
    momentUserId: dynamic?.uid ?? 0,
    momentIsDel: dynamicId && !dynamic ? 1 : 0,
    commentIsDel: !!commentId && !comments.get(commentId),
    isCommentLike: !!commentId && !!findCommentLike(call.actor.id, commentId),
    messageInteractContent: {
      sendUserId: from,
      sendUserName: nameOf(from),
      sendUserAvatar: avatarOf(call, from),
      receiveUserAvatar: avatarOf(call, uid),
      commentId,
      commentParentId,
      commentContent,
      ...coverOf(dynamicId, call),
    },
  }
}

export function interaction(route: Routes) {
  route.get('/messageInteract/interactList', (call): DynamicListPage<InteractionNotice> => {
    const type = call.fields.number('type', 0)
    const all = interactionsOf(call.actor.id).filter(one => !type || one.type === type).sort((one, other) => other.id - one.id)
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
