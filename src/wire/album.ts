import type { Infer } from '@/common/schema'
import { firstMatching, flag, id, key, list, longText, name, number, optional, record, text } from '@/common/schema'

/** Returned instead of a page: the reason, and the page to open instead */
const albumReport = record({ message: key, type: key, redirect: text })
export type AlbumReport = Infer<typeof albumReport>

export const albumReply = record({ id, uid: number, nickname: name, content: longText, datetime: text })
export const albumComment = record({
  ...albumReply.entries,
  avatar: text,
  praise: number,
  praised: flag,
  /** The number of replies */
  comment: number,
  comments: list(albumReply),
})
export type AlbumComment = Infer<typeof albumComment>

/** The `status` of a visible post; 0 is a post that waits for review. */
export const PUBLISHED = 1

const post = {
  id,
  uid: number,
  avatar: text,
  nickname: name,
  /** The time, formatted for display */
  datetime: text,
  status: number,
  content: longText,
  /** Opened by a tap on the text */
  url: text,
  /** The id of the video, whose cover is `poster`; 0 for none */
  vid: number,
  poster: text,
  pics: list(text),
  praise: number,
  praised: flag,
  comment: number,
}
export const albumPost = record({ ...post, comments: optional(record({ id: number, uid: number, avatar: text, nickname: name, content: longText, datetime: text, praised: flag })) })
export type AlbumPost = Infer<typeof albumPost>

const albumPage = record({
  title: name,
  uid: number,
  /** The header picture */
  albumbgurl: text,
  albums: list(albumPost),
  allowpost: flag,
  tags: list(text),
  member: record({ uid: number, nickname: name, avatar: text }),
})
export type AlbumPage = Infer<typeof albumPage>
export const albumFriends = firstMatching([albumReport, albumPage])

const albumPostPage = record({
  title: name,
  album: record({ ...post, tags: list(text), views: number, collected: flag, ismanager: flag }),
  /** The viewer manages the album. */
  ismanager: flag,
  comments: list(albumComment),
  shareinfo: record({ title: name, url: text, cover: text, desc: text }),
})
export type AlbumPostPage = Infer<typeof albumPostPage>
export const albumDetail = firstMatching([albumReport, albumPostPage])

export const albumDeleted = record({ message: text, type: text, redirect: text })
export const albumVideo = record({ url: text })
