import type { Call, Extended, Routes } from '../kernel'
import type { Moment, MomentEntry } from '../world/moments'
import type { Entered, MomentComment, MomentPage, MomentPost } from '@/wire/moment'
import { readJson } from '@/common/json'
import { readFields } from '@/common/read'
import { ALL_FRIENDS, COMMENT, LIKE, MOMENT_TYPE, ONLY_ME, REPLY, SOME, SOME_NOT } from '@/wire/moment'
import { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { addressOf } from '../files/addresses'
import { withFields } from '../kernel'
import { tellViewers, withdrawMoment } from '../messaging/momentNews'
import { Refusal } from '../refusal'
import { albumOf, entries, entriesOf, maySee, moments, repliesTo, timelineOf } from '../world/moments'
import { friendsOf } from '../world/people'
import { chargeReceivers } from '../writing'

const PAGE = 20
const LONGEST_TEXT = 2000
const LONGEST_COMMENT = 1000
const MOST_PICTURES = 9

interface Medium {
  bucket: string
  image: string
}

const PICTURE = { bucket: 'text', image: 'text', thumb: 'text', ow: 'number', oh: 'number', tw: 'number', th: 'number' } as const
const VIDEO = { bucket: 'text', video: 'text', image: 'text', size: 'number', duration: 'number', mode: 'number', width: 'number', height: 'number' } as const

/** What a moment shows beside its text, as far as it is known; nothing when it isn't what `type` says. */
function readMedia(type: number, content: string): string | undefined {
  const found = readJson<unknown[] | object>(content)
  if (!found || Array.isArray(found) !== (type === MOMENT_TYPE.pictures))
    return undefined
  const media = [found].flat().map(medium => readFields(medium, type === MOMENT_TYPE.video ? VIDEO : PICTURE))
  if (!media.length || !media.every(medium => medium?.bucket && medium.image))
    return undefined
  return JSON.stringify(Array.isArray(found) ? media : media[0])
}

/** Pictures get the address at which they are shown. */
function withAddresses(content: string | undefined, call: Call): string | undefined {
  const media = readJson<Medium | Medium[]>(content)
  if (!media)
    return undefined
  const withAddress = (medium: Medium) => ({ ...medium, urlPath: addressOf(call, medium.bucket, medium.image) })
  return JSON.stringify(Array.isArray(media) ? media.map(withAddress) : withAddress(media))
}

const shownEntry = (entry: Readonly<MomentEntry>): MomentComment => ({ ...entry, content: entry.deleted ? '' : entry.content })

/** Whom the author has chosen stays with the author. */
function shown({ visibleList: _, ...moment }: Readonly<Moment>, call: Call): MomentPost {
  const { device } = readFields(moment.metadata, { device: 'name' }) ?? {}
  const own = moment.uid === call.actor.id
  return {
    ...moment,
    content: withAddresses(moment.content, call),
    metadata: own ? moment.metadata : JSON.stringify({ device, location: {} }),
    visibleType: own ? moment.visibleType : ALL_FRIENDS,
    commentList: entriesOf(moment.id, call.actor.id).map(shownEntry),
  }
}

function pageOf(all: Readonly<Moment>[], call: Call): Extended<MomentPage> {
  const first = call.fields.number('page', 0) * PAGE
  const countPage = Math.ceil(all.length / PAGE)
  return withFields<MomentPage>(all.slice(first, first + PAGE).map(moment => shown(moment, call)), { countPage, page: { countPage } })
}

function found(id: number, { actor }: Pick<Call, 'actor'>): Readonly<Moment> {
  const moment = moments.get(id)
  if (!moment || !maySee(moment, actor.id))
    throw new Refusal('该动态已删除或不可见')
  return moment
}

function foundEntry(id: number, call: Pick<Call, 'actor'>): Readonly<MomentEntry> {
  const entry = entries.get(id)
  if (!entry || !entriesOf(found(entry.momentId, call).id, call.actor.id).includes(entry))
    throw new Refusal('该评论已删除')
  return entry
}

/** Each of them reads that it concerns him: the author, who is answered, and who wrote the entry. */
function tellConcerned(action: string, moment: Readonly<Moment>, entry: Readonly<MomentEntry>, { actor }: Pick<Call, 'actor'>): void {
  const answered = entry.parentId ? entries.get(entry.parentId)?.uid : undefined
  const concerned = new Set([moment.uid, answered, entry.uid].filter(uid => uid !== undefined && uid !== actor.id && maySee(moment, uid)) as number[])
  for (const uid of concerned) {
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

function enter(call: Call, moment: Readonly<Moment>, fields: Pick<MomentEntry, 'type' | 'content' | 'parentId'>): Extended<Entered> {
  const entry = entries.add({ ...fields, momentId: moment.id, uid: call.actor.id, deleted: false, createTime: now() })
  call.created = entry.id
  tellConcerned(ACTION.momentAnswered, moment, entry, call)
  return withFields<Entered>(entry.id, { timestamp: entry.createTime })
}

function post(call: Call): Readonly<Moment> {
  const { fields, actor } = call
  const [type, text] = [fields.number('type'), fields.text('text', '')]
  if (!Object.values<number>(MOMENT_TYPE).includes(type))
    throw new Refusal('参数有误：type', 400)
  const content = type === MOMENT_TYPE.text ? undefined : readMedia(type, fields.text('content', ''))
  if (type === MOMENT_TYPE.text ? !text.trim() : !content)
    throw new Refusal('内容不能为空')
  if (text.length > LONGEST_TEXT || (type === MOMENT_TYPE.pictures && readJson<unknown[]>(content)!.length > MOST_PICTURES))
    throw new Refusal('内容过长')
  const visibleType = fields.number('visibleType', ALL_FRIENDS)
  if (![ALL_FRIENDS, ONLY_ME, SOME, SOME_NOT].includes(visibleType))
    throw new Refusal('参数有误：visibleType', 400)
  const metadata = fields.text('metadata', '{}')
  const { device } = readFields(metadata, { device: 'name' }) ?? {}
  const chosen = readJson<{ visibleList?: unknown }>(metadata)?.visibleList
  const visibleList = Array.isArray(chosen) ? chosen.map(Number).filter(Number.isSafeInteger) : []
  chargeReceivers(actor.id, friendsOf(actor.id).length)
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

export function moment(route: Routes) {
  route.get('/moment/timeline/:page', (call): Extended<MomentPage> => pageOf(timelineOf(call.actor.id), call))
  route.get('/moment/list/me/:page', (call): Extended<MomentPage> => pageOf(albumOf(call.actor.id, call.actor.id), call))
  route.get('/moment/list/other/:uid/:page', (call): Extended<MomentPage> => pageOf(albumOf(call.fields.number('uid'), call.actor.id), call))
  route.get('/moment/:id', (call): MomentPost => shown(found(call.fields.number('id'), call), call))
  route.once.post('/moment', (call): void => {
    const moment = post(call)
    call.created = moment.id
    tellViewers(ACTION.momentPosted, moment)
  }, moments)
  route.delete('/moment/:id', (call): void => {
    const moment = found(call.fields.number('id'), call)
    if (moment.uid !== call.actor.id)
      throw new Refusal('只能删除自己的动态')
    withdrawMoment(moment)
  })

  route.get('/comment/:id', (call): MomentComment => shownEntry(foundEntry(call.fields.number('id'), call)))
  route.once.post('/comment', (call): Extended<Entered> => {
    const moment = found(call.fields.number('momentId'), call)
    const content = call.fields.text('content', '')
    if (!content.trim())
      throw new Refusal('请输入评论内容')
    if (content.length > LONGEST_COMMENT)
      throw new Refusal('内容过长')
    if (!call.fields.has('parentId'))
      return enter(call, moment, { type: COMMENT, content })
    const parent = foundEntry(call.fields.number('parentId'), call)
    if (parent.deleted || parent.momentId !== moment.id || parent.type === LIKE)
      throw new Refusal('该评论已删除')
    return enter(call, moment, { type: REPLY, content, parentId: parent.id })
  }, { get: id => entries.get(id)?.deleted === false })
  /** Whoever likes twice has liked once. */
  route.post('/comment/praise/:momentId', (call): Extended<Entered> => {
    const moment = found(call.fields.number('momentId'), call)
    const known = entriesOf(moment.id, call.actor.id).find(({ type, uid }) => type === LIKE && uid === call.actor.id)
    return known ? withFields<Entered>(known.id, { timestamp: known.createTime }) : enter(call, moment, { type: LIKE })
  })
  /** A comment that was answered leaves its place. */
  route.delete('/comment/:id', (call): void => {
    const entry = foundEntry(call.fields.number('id'), call)
    const moment = moments.get(entry.momentId)!
    if (call.actor.id !== entry.uid && (call.actor.id !== moment.uid || entry.type === LIKE))
      throw new Refusal('无权删除该评论')
    if (repliesTo(entry).length)
      entries.change(entry.id, { deleted: true, content: '' })
    else
      entries.remove(entry.id)
    tellConcerned(ACTION.momentAnswerDeleted, moment, entry, call)
  })
}
