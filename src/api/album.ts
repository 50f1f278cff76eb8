import { albumDeleted, albumDetail, albumFriends, albumVideo } from '@/wire/album'
import { ajax } from './client'

/** The album service: what it answers in place of a page is a report. `page` counts from 1, `uid` 0 is the user's own album. */
export const getAlbum = async (params: { page: number, uid: number, tag: string }) =>
  (await ajax({ url: '/album/friends', params, reads: albumFriends, needToken: true, quiet: true })).data
export const getAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/detail', params: { aid }, reads: albumDetail, needToken: true, quiet: true })).data
export const deleteAlbumPost = async (aid: number) =>
  (await ajax({ url: '/album/delete', method: 'POST', data: { aid }, reads: albumDeleted, needToken: true })).data
export const getAlbumVideo = async (vid: number) =>
  (await ajax({ url: '/album/video', params: { vid }, reads: albumVideo, needToken: true })).data.url
