/*
 * Answers the album pages from stored moments: one user's moments in pages, a single moment with
 * its comments, deletion, and the address of a video. Requests for a single moment share one
 * lookup, which treats a moment that the viewer may not see like one that doesn't exist; the list
 * starts from visible moments at once. Comments and likes are the same kind of entry, so they are
 * fetched together, as far as the viewer may see them, and then told apart by type. A missing
 * moment is reported in an ordinary answer on the detail page, but the video endpoint throws.
 */
import type { Routes, SignedInRequest } from '../kernel'
import type { Moment, MomentEntry } from '../world/moments'
import type { AlbumComment, AlbumPage, AlbumPost, AlbumPostPage, AlbumReport } from '@/wire/album'
import { tryParseJson } from '@/common/json'
import { get_text_length } from '@/common/texts/shorten'
import { formatChinaTime } from '@/common/time/china'
import { PUBLISHED } from '@/wire/album'
import { LIKE, MOMENT_TYPE } from '@/wire/moment'
import { avatarUrl, originOf, publicFileUrl } from '../files/urls'
import { deleteMomentAndNotifyViewers } from '../messaging/notifyMomentViewers'
import { Refusal } from '../refusal'
import { authorMomentsVisibleTo, commentsAndLikesVisibleTo, maySeeMoment, moments } from '../world/moments'
import { nameOf, users } from '../world/people'

const PAGE_SIZE = 15
const MAX_SHARED_TEXT = 40

const timeOf = ({ createTime }: { createTime: number }) => formatChinaTime(createTime).slice(0, 16)
const toAuthor = (request: SignedInRequest, uid: number) => ({ uid, avatar: avatarUrl(request, uid), nickname: nameOf(uid) })

/** Returns the tags by which an album can be filtered: the kind of the moment (text, picture, video) and its place. */
function tagsOf({ type, addressName }: Readonly<Moment>): string[] {
  // Types other than text and video count as pictures. A picture taken in 杭州 gets the tags `图片`
  // and `杭州`; without a place there is just the first.
  const kind = type === MOMENT_TYPE.text ? '文字' : type === MOMENT_TYPE.video ? '视频' : '图片'
  return [kind, ...addressName ? [addressName] : []]
}

/**
 * The content is JSON for either one file or a list of files. Wrapping it in an array and
 * flattening one level turns both into a list, and content that yields nothing gives an empty one.
 */
const filesOf = ({ content }: Readonly<Moment>) => [tryParseJson<{ bucket: string, image: string, video?: string }[]>(content) ?? []].flat()

/**
 * Deleted entries can still be among those returned, so they are left out here, both for the count
 * and for the threads.
 */
const textCommentsOf = (request: SignedInRequest, id: number) => commentsAndLikesVisibleTo(id, request.actor.id).filter(({ type, deleted }) => type !== LIKE && !deleted)
const toCommentFields = (request: SignedInRequest, entry: Readonly<MomentEntry>) =>
  ({ id: entry.id, ...toAuthor(request, entry.uid), content: entry.content ?? '', datetime: timeOf(entry) })

/**
 * Builds the fields that the list and the detail page have in common. The picture of a video
 * becomes its `poster` and leaves `pics` empty. `vid` is the moment's own id, with which
 * `/album/video` finds the file, or 0 if there is no video.
 */
function toPostFields(request: SignedInRequest, moment: Readonly<Moment>) {
  const likes = commentsAndLikesVisibleTo(moment.id, request.actor.id).filter(({ type }) => type === LIKE)
  const isVideo = moment.type === MOMENT_TYPE.video
  // `&&` passes on a missing image name as it is, so no address is built from it.
  const pictures = filesOf(moment).map(({ bucket, image }) => image && publicFileUrl(request, bucket, image))
  return {
    id: moment.id,
    ...toAuthor(request, moment.uid),
    datetime: timeOf(moment),
    status: PUBLISHED,
    content: moment.text,
    url: '',
    vid: isVideo ? moment.id : 0,
    poster: isVideo ? pictures[0] ?? '' : '',
    pics: isVideo ? [] : pictures,
    praise: likes.length,
    praised: likes.some(({ uid }) => uid === request.actor.id),
    comment: textCommentsOf(request, moment.id).length,
  }
}

/**
 * Adds the latest text comment as a preview. Without comments `latest` is `undefined`, and
 * spreading that adds no `comments` field at all.
 */
function toAlbumPost(request: SignedInRequest, moment: Readonly<Moment>): AlbumPost {
  const latest = textCommentsOf(request, moment.id).at(-1)
  return { ...toPostFields(request, moment), ...latest && { comments: { ...toCommentFields(request, latest), praised: false } } }
}

function commentsOf(request: SignedInRequest, id: number): AlbumComment[] {
  // Under the comment that started a thread, all its replies are listed. Entries come after those that they reply to.
  const threads: Readonly<MomentEntry>[][] = []
  // Maps the id of each entry handled so far, replies included, to its thread. A reply to a reply
  // therefore finds the same array as the comment that started it.
  const threadsByEntry = new Map<number | undefined, Readonly<MomentEntry>[]>()
  for (const entry of textCommentsOf(request, id)) {
    // Take entry 1, then 2 replying to 1, 3 replying to 2, and 4 without a parent: the threads are
    // [1, 2, 3] and [4]. A reply whose parent was filtered out, being deleted or hidden from the
    // viewer, starts a thread of its own.
    const thread = threadsByEntry.get(entry.parentId) ?? []
    // Only a new thread is empty here, because an array from the map already holds at least one
    // entry. This keeps each thread in the list once.
    if (!thread.length)
      threads.push(thread)
    thread.push(entry)
    threadsByEntry.set(entry.id, thread)
  }
  // The first entry of a thread is the comment and the rest are its replies, in one flat list
  // whatever their depth.
  return threads.map(([comment, ...replies]) =>
    ({ ...toCommentFields(request, comment), praise: 0, praised: false, comment: replies.length, comments: replies.map(one => toCommentFields(request, one)) }))
}

const findVisibleMoment = ({ actor }: SignedInRequest, id: number) => {
  const moment = moments.get(id)
  return moment && maySeeMoment(moment, actor.id) ? moment : undefined
}

/** Endpoints for the older album pages, which display the moments of one user */
export function userAlbumRoutes(route: Routes) {
  route.get('/album/friends', (request): AlbumPage | AlbumReport => {
    const { fields, actor } = request
    // A `uid` that is missing or 0 stands for the user's own album.
    const uid = fields.number('uid', 0) || actor.id
    if (!users.get(uid))
      return { message: '用户不存在', type: 'error', redirect: '' }
    // Pages count from 1, and lower numbers are raised to 1. Page 3 starts at (3 - 1) * 15 = 30.
    const [all, tag, from] = [authorMomentsVisibleTo(uid, actor.id), fields.text('tag', ''), (Math.max(1, fields.number('page', 1)) - 1) * PAGE_SIZE]
    // Only `albums` uses the filtered moments. The tags in the answer come from all visible
    // moments, so the other tags can still be chosen while a filter is set.
    const taggedMoments = all.filter(moment => !tag || tagsOf(moment).includes(tag))
    const isOwn = uid === actor.id
    return {
      title: isOwn ? '我的动态' : `${nameOf(uid)}的动态`,
      uid,
      albumbgurl: publicFileUrl(request, 'moment-wallpaper', String(uid)),
      albums: taggedMoments.slice(from, from + PAGE_SIZE).map(moment => toAlbumPost(request, moment)),
      allowpost: isOwn,
      tags: [...new Set(all.flatMap(tagsOf))],
      member: toAuthor(request, uid),
    }
  })
  route.get('/album/detail', (request): AlbumPostPage | AlbumReport => {
    const moment = findVisibleMoment(request, request.fields.number('aid'))
    if (!moment)
      return { message: '找不到该动态', type: 'error', redirect: '' }
    const isOwn = moment.uid === request.actor.id
    // Authors don't raise the count by looking at their own moment. For others it goes up by one
    // before it is displayed, so the first visitor sees 1.
    const { views = 0 } = isOwn ? moment : moments.change(moment.id, { views: (moment.views ?? 0) + 1 })
    const post = toPostFields(request, moment)
    // The shared cover is the first picture, or the poster for a video, whose `pics` is empty.
    return {
      title: '查看动态',
      album: { ...post, tags: tagsOf(moment), views, collected: false, ismanager: isOwn },
      ismanager: isOwn,
      comments: commentsOf(request, moment.id),
      shareinfo: {
        title: `${post.nickname}的动态`,
        url: `${originOf(request)}/#/pages/album/detail?aid=${moment.id}`,
        cover: post.pics[0] ?? post.poster,
        desc: get_text_length(moment.text, MAX_SHARED_TEXT),
      },
    }
  })
  route.post('/album/delete', (request): AlbumReport => {
    // A moment that is gone or not visible to the user is reported as deleted, so a repeated
    // request gets the same answer as the first. Only a visible moment of someone else leads to
    // the error.
    const moment = findVisibleMoment(request, request.fields.number('aid'))
    if (moment && moment.uid !== request.actor.id)
      return { message: '您无权作此操作', type: 'error', redirect: '' }
    if (moment)
      deleteMomentAndNotifyViewers(moment)
    return { message: '删除成功', type: 'success', redirect: '' }
  })
  route.get('/album/video', (request): { url: string } => {
    const moment = findVisibleMoment(request, request.fields.number('vid'))
    // Just the first file counts. Without a moment the list is empty, so `file` is `undefined` and
    // the check below covers that case, too.
    const [file] = moment ? filesOf(moment) : []
    if (!file?.video)
      throw new Refusal('找不到该视频')
    return { url: publicFileUrl(request, file.bucket, file.video) }
  })
}
