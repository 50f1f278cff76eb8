import { albumDeleted, albumDetail, albumFriends, albumVideo } from '@/wire/album'
import { ajax } from './client'

/**
 * Fetches a page of a user's album, which shows the user's moments, or an `AlbumReport` that says why there is none.
 * `page` starts at 1; `uid` 0 is the signed-in user.
 */
export const getUserAlbumPage = async (params: { page: number, uid: number, tag: string }) =>
  (await ajax({ url: '/album/friends', params, reads: albumFriends, needToken: true, quiet: true })).data
export const getAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/detail', params: { aid }, reads: albumDetail, needToken: true, quiet: true })).data
export const deleteAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/delete', method: 'POST', data: { aid }, reads: albumDeleted, needToken: true })).data
export const getAlbumVideoUrl = async (vid: number) =>
  (await ajax({ url: '/album/video', params: { vid }, reads: albumVideo, needToken: true })).data.url
