/*
 * Builds a user's own list of interaction notices and lets the user delete single entries. A
 * notice keeps only ids for its post and sender, so the post, the state of the comment, and the
 * sender's name and avatar are looked up anew for each request. A notice can therefore outlive its
 * post or comment and is then marked as gone rather than dropped. Filtering and sorting run over
 * the user's whole list before the page is cut, so just the notices on the requested page are
 * converted.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Dynamic } from '../world/dynamics'
import type { Interaction } from '../world/interactions'
import type { DynamicListPage } from '@/wire/dynamics'
import type { InteractionNotice } from '@/wire/interaction'
import { parseDynamicVideo } from '@/wire/dynamics'
import { avatarUrl, originOf } from '../files/urls'
import { Refusal } from '../refusal'
import { comments, findCommentLike } from '../world/dynamicComments'
import { dynamics, maySeeDynamic } from '../world/dynamics'
import { interactions, interactionsOf } from '../world/interactions'
import { hasBlockBetween, nameOf } from '../world/people'

const PAGE_SIZE = 20

/** Returns the post that a notice is about; undefined if it was deleted or the user may no longer see it. */
function visiblePost(dynamicId: number | undefined, { actor }: SignedInRequest): Readonly<Dynamic> | undefined {
  const dynamic = dynamics.get(dynamicId ?? 0)
  return dynamic && maySeeDynamic(dynamic, actor.id) ? dynamic : undefined
}

function coverOf(dynamic: Readonly<Dynamic> | undefined, request: SignedInRequest): Pick<InteractionNotice['messageInteractContent'], 'cover' | 'coverType'> {
  // A post of type 'arr' has its text as the cover. A deleted or hidden post takes the same branch
  // and gets an empty one.
  if (!dynamic || dynamic.type === 'arr')
    return { cover: dynamic?.text ?? '', coverType: 'arr' }
  const [first] = dynamic.content
  const cover = dynamic.type === 'video' ? parseDynamicVideo(first)?.path ?? '' : first
  // Only a path that begins with a slash gets the origin in front; any other value, such as a full
  // address, passes unchanged.
  return { cover: cover.startsWith('/') ? originOf(request) + cover : cover, coverType: dynamic.type }
}

function toNotice({ id, uid, from, type, childType, dynamicId, commentId, commentContent, commentParentId, createTime }: Readonly<Interaction>, request: SignedInRequest): InteractionNotice {
  const dynamic = visiblePost(dynamicId, request)
  // Checked apart from the post, because a comment can be gone while its post is still visible.
  // The stored text is then blanked below.
  const isGone = !!commentId && !comments.get(commentId)
  // `momentIsDel` is 1 only if the notice names a post that can't be shown, so a notice without a
  // post gets 0.
  return {
    id,
    type,
    childType,
    createTime,
    businessId: dynamicId ?? 0,
    momentUserId: dynamic?.uid ?? 0,
    momentIsDel: dynamicId && !dynamic ? 1 : 0,
    commentIsDel: isGone,
    isCommentLike: !!commentId && !!findCommentLike(request.actor.id, commentId),
    messageInteractContent: {
      sendUserId: from,
      sendUserName: nameOf(from),
      sendUserAvatar: avatarUrl(request, from),
      receiveUserAvatar: avatarUrl(request, uid),
      commentId,
      commentParentId,
      commentContent: isGone ? '' : commentContent,
      ...coverOf(dynamic, request),
    },
  }
}

export function interactionNoticeRoutes(route: Routes) {
  route.get('/messageInteract/interactList', (request): DynamicListPage<InteractionNotice> => {
    const type = request.fields.number('type', 0)
    // Type 0, also the default, lets all types through. Blocked senders are left out here, before
    // counting, so `totalElements` matches what the pages contain.
    const all = interactionsOf(request.actor.id).filter(one => (!type || one.type === type) && !hasBlockBetween(one.from, request.actor.id)).sort((one, other) => other.id - one.id)
    const currentPage = request.fields.number('currentPage', 1)
    return { currentPage, totalElements: all.length, content: all.slice((currentPage - 1) * PAGE_SIZE, currentPage * PAGE_SIZE).map(one => toNotice(one, request)) }
  })
  route.get('/messageInteract/interactDel', ({ fields, actor }) => {
    const notice = interactions.get(fields.number('interactId'))
    // An unknown id gives undefined, which can't equal the user's id, so a missing notice and
    // another user's notice get the same refusal.
    if (notice?.uid !== actor.id)
      throw new Refusal('该消息已删除')
    interactions.remove(notice.id)
  })
}
