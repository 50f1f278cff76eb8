/*
 * Stores reviews of merchants and converts them for the app. addReview checks the score, the
 * lengths and the ownership of each file, and keeps bare file names. toStoreEvaluate turns these
 * names into addresses for the request at hand, and there the author of an anonymous review is
 * left out; the stored record still has the uid.
 */
import type { SignedInRequest } from '../kernel'
import type { StoredMedia, StoreReview } from '../world/stores'
import type { ReviewMedia, StoreEvaluate } from '@/wire/merchants'
import { REVIEW_MEDIA_TYPE, STORE_LIMITS } from '@/wire/merchants'
import { now } from '../clock'
import { findFile } from '../files/store'
import { avatarUrl, publicFileUrl } from '../files/urls'
import { Refusal } from '../refusal'
import { nameOf } from '../world/people'
import { storeReviews } from '../world/stores'

const FOLDER = 'evaluate'

/** Returns the file name of a review's picture or video from its URL. Throws unless the user has uploaded it. */
function getOwnFileName(uid: number, address: unknown): string {
  // Cuts off the query before taking the last part: "/evaluate/a%20b.png?x=1" gives "a b.png". A
  // missing address gives an empty name.
  const name = decodeURIComponent(String(address ?? '').split(/[?#]/)[0].split('/').at(-1)!)
  // Also refuses a file that isn't found, since undefined differs from any uid.
  if (findFile(FOLDER, name)?.uid !== uid)
    throw new Refusal('图片或视频已失效，请重新上传')
  return name
}

export function addReview({ actor, fields }: SignedInRequest, storeId: number): void {
  const [content, score] = [fields.text('content', ''), Number(fields.text('score'))]
  const media = fields.list<Partial<ReviewMedia> | undefined>('contentFile', [])
  // Only whole scores pass: "4.0" becomes 4, while "4.5" and an empty text, which becomes 0, are
  // refused.
  if (![1, 2, 3, 4, 5].includes(score))
    throw new Refusal('请选择评分')
  if (content.length > STORE_LIMITS.review || media.length > STORE_LIMITS.media)
    throw new Refusal('评价内容过长')
  // The file names are resolved while the argument is built, so one foreign file throws before
  // anything is added.
  storeReviews.add({
    storeId,
    uid: actor.id,
    content,
    score,
    media: media.map((one): StoredMedia => Number(one?.type) === REVIEW_MEDIA_TYPE.video
      ? { video: getOwnFileName(actor.id, one?.video), videoImage: getOwnFileName(actor.id, one?.videoImage) }
      : { image: getOwnFileName(actor.id, one?.image) }),
    anonymous: fields.text('anonymity', '0') === '1',
    createTime: now(),
  })
}

/** Converts a merchant's review for the app. The response for an anonymous review doesn't contain its author at all. */
export function toStoreEvaluate({ id, uid, content, score, media, anonymous, createTime }: Readonly<StoreReview>, request: SignedInRequest): StoreEvaluate {
  const toUrl = (name: string) => publicFileUrl(request, FOLDER, name)
  return {
    id,
    content,
    score,
    contentImgList: media.map(one => 'image' in one
      ? { type: REVIEW_MEDIA_TYPE.picture, image: toUrl(one.image), video: '', videoImage: '' }
      : { type: REVIEW_MEDIA_TYPE.video, image: '', video: toUrl(one.video), videoImage: toUrl(one.videoImage) }),
    anonymity: anonymous,
    userName: anonymous ? '' : nameOf(uid),
    userAvatar: anonymous ? '' : avatarUrl(request, uid),
    createTime,
  }
}
