import type { ExtendedReply, Routes, SignedInRequest } from '../kernel'
import type { Moment, MomentEntry } from '../world/moments'
import type { CreatedCommentReply, MomentComment, MomentPage, MomentPost } from '@/wire/moment'
import { tryParseJson } from '@/common/json'
import { pickFieldsFromJson } from '@/common/schema'
import { COMMENT, HIDDEN_FROM_CHOSEN, LIKE, MOMENT_LIMITS, MOMENT_TYPE, REPLY, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN, VISIBLE_TO_FRIENDS } from '@/wire/moment'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { publicFileUrl } from '../files/urls'
import { createReplyWithExtraFields } from '../kernel'
import { deleteMomentAndNotifyViewers, notifyMomentPosted } from '../messaging/notifyMomentViewers'
import { Refusal } from '../refusal'
import { authorMomentsVisibleTo, commentsAndLikesVisibleTo, maySeeMoment, momentEntries, moments, repliesToMomentComment, timelineOf } from '../world/moments'

const PAGE_SIZE = 20
const MAX_COMMENT_LENGTH = 1000
/** How many comments one user may write under a moment: everybody who sees it in the timeline loads them all. */
const MAX_COMMENTS_PER_USER = 100

interface Medium {
  bucket: string
  image: string
}

const PICTURE = { bucket: 'text', image: 'text', thumb: 'text', ow: 'number', oh: 'number', tw: 'number', th: 'number' } as const
const VIDEO = { bucket: 'text', video: 'text', image: 'text', size: 'number', duration: 'number', mode: 'number', width: 'number', height: 'number' } as const

/** The names that the server gives to files are shorter. Everybody who sees a moment in the timeline loads them all. */
const MAX_FILE_NAME_LENGTH = 100

/**
 * Returns the pictures or the video of a new moment as JSON, with the expected fields only; undefined if they don't
 * match `type`.
 */
function readMedia(type: number, content: string): string | undefined {
  const parsedContent = tryParseJson<unknown[] | object>(content)
  if (!parsedContent || Array.isArray(parsedContent) !== (type === MOMENT_TYPE.pictures))
    return undefined
  const media = [parsedContent].flat().map(medium => pickFieldsFromJson(medium, type === MOMENT_TYPE.video ? VIDEO : PICTURE))
  if (!media.length || !media.every(medium => medium?.bucket && medium.image && Object.values(medium).every(value => String(value).length <= MAX_FILE_NAME_LENGTH)))
    return undefined
  return JSON.stringify(Array.isArray(parsedContent) ? media : media[0])
}

/** Adds the URL to each picture or video of a stored moment. */
function addUrls(content: string | undefined, request: SignedInRequest): string | undefined {
  const media = tryParseJson<Medium | Medium[]>(content)
  if (!media)
    return undefined
  const withAddress = (medium: Medium) => ({ ...medium, urlPath: publicFileUrl(request, medium.bucket, medium.image) })
  return JSON.stringify(Array.isArray(media) ? media.map(withAddress) : withAddress(media))
}

const toMomentComment = (entry: Readonly<MomentEntry>): MomentComment => ({ ...entry, content: entry.deleted ? '' : entry.content })

/** Returns a moment as the user may see it: only its author learns to whom it's visible. */
function toMomentPost({ visibleList: _, ...moment }: Readonly<Moment>, request: SignedInRequest): MomentPost {
  const { device } = pickFieldsFromJson(moment.metadata, { device: 'name' }) ?? {}
  const isOwn = moment.uid === request.actor.id
  return {
    ...moment,
    content: addUrls(moment.content, request),
    metadata: isOwn ? moment.metadata : JSON.stringify({ device, location: {} }),
    visibleType: isOwn ? moment.visibleType : VISIBLE_TO_FRIENDS,
    commentList: commentsAndLikesVisibleTo(moment.id, request.actor.id).map(toMomentComment),
  }
}

function pageOf(all: Readonly<Moment>[], request: SignedInRequest): ExtendedReply<MomentPage> {
  const first = request.fields.number('page', 0) * PAGE_SIZE
  const countPage = Math.ceil(all.length / PAGE_SIZE)
  return createReplyWithExtraFields<MomentPage>(all.slice(first, first + PAGE_SIZE).map(moment => toMomentPost(moment, request)), { countPage, page: { countPage } })
}

function getVisibleMoment(id: number, { actor }: Pick<SignedInRequest, 'actor'>): Readonly<Moment> {
  const moment = moments.get(id)
  if (!moment || !maySeeMoment(moment, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return moment
}

function getVisibleEntry(id: number, request: Pick<SignedInRequest, 'actor'>): Readonly<MomentEntry> {
  const entry = momentEntries.get(id)
  if (!entry || !commentsAndLikesVisibleTo(getVisibleMoment(entry.momentId, request).id, request.actor.id).includes(entry))
    throw new Refusal('该评论已删除')
  return entry
}

/**
 * Notifies everybody concerned by a comment or like (`entry`), except the user who acts: the author of the moment, the
 * author of the comment, and the user whom it replies to.
 */
function notifyInvolvedUsers(action: string, moment: Readonly<Moment>, entry: Readonly<MomentEntry>, { actor }: Pick<SignedInRequest, 'actor'>): void {
  const repliedUser = entry.parentId ? momentEntries.get(entry.parentId)?.uid : undefined
  const receivers = new Set([moment.uid, repliedUser, entry.uid].filter(uid => uid !== undefined && uid !== actor.id && maySeeMoment(moment, uid)) as number[])
  for (const uid of receivers) {
    channel.deliver(uid, {
      action,
      sender: String(moment.id),
      receiver: String(uid),
      content: String(entry.id),
      extra: String(moment.uid),
      title: String(uid),
      timestamp: now(),
    })
  }
}

function addEntry(request: SignedInRequest, moment: Readonly<Moment>, fields: Pick<MomentEntry, 'type' | 'content' | 'parentId'>): ExtendedReply<CreatedCommentReply> {
  const entry = momentEntries.add({ ...fields, momentId: moment.id, uid: request.actor.id, deleted: false, createTime: now() })
  request.created = entry.id
  notifyInvolvedUsers(ACTION.momentAnswered, moment, entry, request)
  return createReplyWithExtraFields<CreatedCommentReply>(entry.id, { timestamp: entry.createTime })
}

function createMoment(request: SignedInRequest): Readonly<Moment> {
  const { fields, actor } = request
  const [type, text] = [fields.number('type'), fields.text('text', '')]
  if (!Object.values<number>(MOMENT_TYPE).includes(type))
    throw new Refusal('参数有误：type', 400)
  const content = type === MOMENT_TYPE.text ? undefined : readMedia(type, fields.text('content', ''))
  if (type === MOMENT_TYPE.text ? !text.trim() : !content)
    throw new Refusal('内容不能为空')
  if (text.length > MOMENT_LIMITS.text || (type === MOMENT_TYPE.pictures && tryParseJson<unknown[]>(content)!.length > MOMENT_LIMITS.pictures))
    throw new Refusal('内容过长')
  const visibleType = fields.number('visibleType', VISIBLE_TO_FRIENDS)
  if (![VISIBLE_TO_FRIENDS, VISIBLE_TO_AUTHOR, VISIBLE_TO_CHOSEN, HIDDEN_FROM_CHOSEN].includes(visibleType))
    throw new Refusal('参数有误：visibleType', 400)
  const metadata = fields.text('metadata', '{}')
  const { device } = pickFieldsFromJson(metadata, { device: 'name' }) ?? {}
  const chosen = tryParseJson<{ visibleList?: unknown }>(metadata)?.visibleList
  const visibleList = Array.isArray(chosen) ? chosen.map(Number).filter(Number.isSafeInteger) : []
  return moments.add({
    uid: actor.id,
    type,
    text,
    content,
    metadata: JSON.stringify({ device, location: {}, ...visibleList.length && { visibleList } }),
    visibleType,
    visibleList,
    ...fields.has('addressName') && { lng: fields.number('lng'), lat: fields.number('lat'), address: fields.line('address', ''), addressName: fields.line('addressName') },
    createTime: now(),
  })
}

export function momentRoutes(route: Routes) {
  route.get('/moment/timeline/:page', (request): ExtendedReply<MomentPage> => pageOf(timelineOf(request.actor.id), request))
  route.get('/moment/list/me/:page', (request): ExtendedReply<MomentPage> => pageOf(authorMomentsVisibleTo(request.actor.id, request.actor.id), request))
  route.get('/moment/list/other/:uid/:page', (request): ExtendedReply<MomentPage> => pageOf(authorMomentsVisibleTo(request.fields.number('uid'), request.actor.id), request))
  route.get('/moment/:id', (request): MomentPost => toMomentPost(getVisibleMoment(request.fields.number('id'), request), request))
  route.once.post('/moment', (request): void => {
    const moment = createMoment(request)
    request.created = moment.id
    notifyMomentPosted(moment)
  }, moments)
  route.delete('/moment/:id', (request): void => {
    const moment = getVisibleMoment(request.fields.number('id'), request)
    if (moment.uid !== request.actor.id)
      throw new Refusal('只能删除自己的动态')
    deleteMomentAndNotifyViewers(moment)
  })

  route.get('/comment/:id', (request): MomentComment => toMomentComment(getVisibleEntry(request.fields.number('id'), request)))
  route.once.post('/comment', (request): ExtendedReply<CreatedCommentReply> => {
    const moment = getVisibleMoment(request.fields.number('momentId'), request)
    const content = request.fields.text('content', '')
    if (!content.trim())
      throw new Refusal('请输入评论内容')
    if (content.length > MAX_COMMENT_LENGTH)
      throw new Refusal('内容过长')
    if (commentsAndLikesVisibleTo(moment.id, request.actor.id).filter(({ uid, type }) => uid === request.actor.id && type !== LIKE).length >= MAX_COMMENTS_PER_USER)
      throw new Refusal(`一条动态下最多评论${MAX_COMMENTS_PER_USER}次`)
    if (!request.fields.has('parentId'))
      return addEntry(request, moment, { type: COMMENT, content })
    const parent = getVisibleEntry(request.fields.number('parentId'), request)
    if (parent.deleted || parent.momentId !== moment.id || parent.type === LIKE)
      throw new Refusal('该评论已删除')
    return addEntry(request, moment, { type: REPLY, content, parentId: parent.id })
  }, { get: id => momentEntries.get(id)?.deleted === false })
  /** Likes a moment. Liking it again changes nothing and returns the first like. */
  route.post('/comment/praise/:momentId', (request): ExtendedReply<CreatedCommentReply> => {
    const moment = getVisibleMoment(request.fields.number('momentId'), request)
    const existingLike = commentsAndLikesVisibleTo(moment.id, request.actor.id).find(({ type, uid }) => type === LIKE && uid === request.actor.id)
    return existingLike ? createReplyWithExtraFields<CreatedCommentReply>(existingLike.id, { timestamp: existingLike.createTime }) : addEntry(request, moment, { type: LIKE })
  })
  /**
   * Deletes a comment or like. A comment with replies only loses its text, so that the replies still have their place.
   */
  route.delete('/comment/:id', (request): void => {
    const entry = getVisibleEntry(request.fields.number('id'), request)
    const moment = moments.get(entry.momentId)!
    if (request.actor.id !== entry.uid && (request.actor.id !== moment.uid || entry.type === LIKE))
      throw new Refusal('无权删除该评论')
    if (repliesToMomentComment(entry).length)
      momentEntries.change(entry.id, { deleted: true, content: '' })
    else
      momentEntries.remove(entry.id)
    notifyInvolvedUsers(ACTION.momentAnswerDeleted, moment, entry, request)
  })
}
