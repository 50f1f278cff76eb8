import type { Call, Routes } from '../kernel'
import type { Moment, MomentEntry } from '../world/moments'
import type { AlbumComment, AlbumPage, AlbumPost, AlbumPostPage, AlbumReport } from '@/wire/album'
import { readJson } from '@/common/json'
import { get_text_length } from '@/common/texts/shorten'
import { chinaTime } from '@/common/time/china'
import { PUBLISHED } from '@/wire/album'
import { LIKE, MOMENT_TYPE } from '@/wire/moment'
import { addressOf, avatarOf, originOf } from '../files/addresses'
import { withdrawMoment } from '../messaging/momentNews'
import { Refusal } from '../refusal'
import { albumOf, entriesOf, maySee, moments } from '../world/moments'
import { nameOf, users } from '../world/people'

/** The older album pages, over the moments of friends */
const PAGE = 15
const SHORT = 40

const timeOf = ({ createTime }: { createTime: number }) => chinaTime(createTime).slice(0, 16)
const author = (call: Call, uid: number) => ({ uid, avatar: avatarOf(call, uid), nickname: nameOf(uid) })

/** What a moment can be chosen by: its kind, and the place where it was made */
function tagsOf({ type, addressName }: Readonly<Moment>): string[] {
  const kind = type === MOMENT_TYPE.text ? '文字' : type === MOMENT_TYPE.video ? '视频' : '图片'
  return [kind, ...addressName ? [addressName] : []]
}

const filesOf = ({ content }: Readonly<Moment>) => [readJson<{ bucket: string, image: string, video?: string }[]>(content) ?? []].flat()

const linesOf = (call: Call, id: number) => entriesOf(id, call.actor.id).filter(({ type, deleted }) => type !== LIKE && !deleted)
const lineOf = (call: Call, entry: Readonly<MomentEntry>) =>
  ({ id: entry.id, ...author(call, entry.uid), content: entry.content ?? '', datetime: timeOf(entry) })

function shown(call: Call, moment: Readonly<Moment>) {
  const likes = entriesOf(moment.id, call.actor.id).filter(({ type }) => type === LIKE)
  const isVideo = moment.type === MOMENT_TYPE.video
  const pictures = filesOf(moment).map(({ bucket, image }) => image && addressOf(call, bucket, image))
  return {
    id: moment.id,
    ...author(call, moment.uid),
    datetime: timeOf(moment),
    status: PUBLISHED,
    content: moment.text,
    url: '',
    vid: isVideo ? moment.id : 0,
    poster: isVideo ? pictures[0] ?? '' : '',
    pics: isVideo ? [] : pictures,
    praise: likes.length,
    praised: likes.some(({ uid }) => uid === call.actor.id),
    comment: linesOf(call, moment.id).length,
  }
}

function listed(call: Call, moment: Readonly<Moment>): AlbumPost {
  const latest = linesOf(call, moment.id).at(-1)
  return { ...shown(call, moment), ...latest && { comments: { ...lineOf(call, latest), praised: false } } }
}

function commentsOf(call: Call, id: number): AlbumComment[] {
  const lines = linesOf(call, id)
  const comments = lines.filter(({ parentId }) => !lines.some(one => one.id === parentId))
  // A reply to a reply stands with it under the comment that both go back to.
  const rootOf = (entry: Readonly<MomentEntry>): number => {
    const parent = lines.find(one => one.id === entry.parentId)
    return parent ? rootOf(parent) : entry.id
  }
  return comments.map((comment) => {
    const replies = lines.filter(one => one.id !== comment.id && rootOf(one) === comment.id)
    return { ...lineOf(call, comment), praise: 0, praised: false, comment: replies.length, comments: replies.map(one => lineOf(call, one)) }
  })
}

const visible = ({ actor }: Call, id: number) => {
  const moment = moments.get(id)
  return moment && maySee(moment, actor.id) ? moment : undefined
}

export function album(route: Routes) {
  route.get('/album/friends', (call): AlbumPage | AlbumReport => {
    const { fields, actor } = call
    const uid = fields.number('uid', 0) || actor.id
    if (!users.get(uid))
      return { message: '用户不存在', type: 'error', redirect: '' }
    const [all, tag, from] = [albumOf(uid, actor.id), fields.text('tag', ''), (Math.max(1, fields.number('page', 1)) - 1) * PAGE]
    const found = all.filter(moment => !tag || tagsOf(moment).includes(tag))
    const isOwn = uid === actor.id
    return {
      title: isOwn ? '我的动态' : `${nameOf(uid)}的动态`,
      uid,
      albumbgurl: addressOf(call, 'moment-wallpaper', String(uid)),
      albums: found.slice(from, from + PAGE).map(moment => listed(call, moment)),
      allowpost: isOwn,
      tags: [...new Set(all.flatMap(tagsOf))],
      member: author(call, uid),
    }
  })
  route.get('/album/detail', (call): AlbumPostPage | AlbumReport => {
    const moment = visible(call, call.fields.number('aid'))
    if (!moment)
      return { message: '找不到该动态', type: 'error', redirect: '' }
    const isOwn = moment.uid === call.actor.id
    const { views = 0 } = isOwn ? moment : moments.change(moment.id, { views: (moment.views ?? 0) + 1 })
    const post = shown(call, moment)
    return {
      title: '查看动态',
      album: { ...post, tags: tagsOf(moment), views, collected: false, ismanager: isOwn },
      ismanager: isOwn,
      comments: commentsOf(call, moment.id),
      shareinfo: {
        title: `${post.nickname}的动态`,
        url: `${originOf(call)}/#/pages/album/detail?aid=${moment.id}`,
        cover: post.pics[0] ?? post.poster,
        desc: get_text_length(moment.text, SHORT),
      },
    }
  })
  route.post('/album/delete', (call): AlbumReport => {
    const moment = visible(call, call.fields.number('aid'))
    if (moment && moment.uid !== call.actor.id)
      return { message: '您无权作此操作', type: 'error', redirect: '' }
    if (moment)
      withdrawMoment(moment)
    return { message: '删除成功', type: 'success', redirect: '' }
  })
  route.get('/album/video', (call): { url: string } => {
    const moment = visible(call, call.fields.number('vid'))
    const [file] = moment ? filesOf(moment) : []
    if (!file?.video)
      throw new Refusal('找不到该视频')
    return { url: addressOf(call, file.bucket, file.video) }
  })
}
