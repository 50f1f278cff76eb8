import { albumDeleted, albumDetail, albumFriends, albumVideo } from '@/wire/album'
import { ajax } from './client'

/**
 * A page of a user's album; `page` starts at 1, and `uid` 0 is the signed-in user. Like the other album requests, returns
 * an `AlbumReport` with a message when the server can't do what was asked.
 */
export const getAlbum = async (params: { page: number, uid: number, tag: string }) =>
  (await ajax({ url: '/album/friends', params, reads: albumFriends, needToken: true, quiet: true })).data
export const getAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/detail', params: { aid }, reads: albumDetail, needToken: true, quiet: true })).data
export const deleteAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/delete', method: 'POST', data: { aid }, reads: albumDeleted, needToken: true })).data
export const getAlbumVideo = async (vid: number) =>
  (await ajax({ url: '/album/video', params: { vid }, reads: albumVideo, needToken: true })).data.url
