import type { Infer } from '@/common/schema'
import { anyOf, flag, id, key, list, longText, name, number, optional, record, text } from '@/common/schema'

/** Returned instead of an album page that can't be shown: the message for the user, and the page to open instead */
const albumReport = record({ message: key, type: key, redirect: text })
export type AlbumReport = Infer<typeof albumReport>

export const albumReply = record({ id, uid: number, nickname: name, content: longText, datetime: text })
export const albumComment = record({
  ...albumReply.entries,
  avatar: text,
  praise: number,
  praised: flag,
  /** The number of replies to this comment */
  comment: number,
  comments: list(albumReply),
})
export type AlbumComment = Infer<typeof albumComment>

/** The `status` of a moment in a user's album that others can see. Status 0: the moment still waits for review. */
export const PUBLISHED = 1

const postFields = {
  id,
  uid: number,
  avatar: text,
  nickname: name,
  /** When the post was published, as text ready for display */
  datetime: text,
  status: number,
  content: longText,
  /** The page that opens when a user taps the post's text; empty for none */
  url: text,
  /** The id of the post's video, whose cover is `poster`; 0 if the post has no video */
  vid: number,
  poster: text,
  pics: list(text),
  praise: number,
  praised: flag,
  comment: number,
}
export const albumPost = record({ ...postFields, comments: optional(record({ id: number, uid: number, avatar: text, nickname: name, content: longText, datetime: text, praised: flag })) })
export type AlbumPost = Infer<typeof albumPost>

const albumPage = record({
  title: name,
  uid: number,
  /** URL of the picture at the top of the album */
  albumbgurl: text,
  albums: list(albumPost),
  allowpost: flag,
  tags: list(text),
  member: record({ uid: number, nickname: name, avatar: text }),
})
export type AlbumPage = Infer<typeof albumPage>
export const albumFriends = anyOf([albumReport, albumPage])

const albumPostPage = record({
  title: name,
  album: record({ ...postFields, tags: list(text), views: number, collected: flag, ismanager: flag }),
  /** Whether the signed-in user may approve or remove the moments in this user's album */
  ismanager: flag,
  comments: list(albumComment),
  shareinfo: record({ title: name, url: text, cover: text, desc: text }),
})
export type AlbumPostPage = Infer<typeof albumPostPage>
export const albumDetail = anyOf([albumReport, albumPostPage])

export const albumDeleted = record({ message: text, type: text, redirect: text })
export const albumVideo = record({ url: text })
