import type { SignedInRequest } from '../kernel'
import type { StoredMedia, StoreReview } from '../world/stores'
import type { ReviewMedia, StoreEvaluate } from '@/wire/merchants'
import { STORE_LIMITS } from '@/wire/merchants'
import { now } from '../clock'
import { findFile } from '../files/store'
import { avatarUrl, fileUrl } from '../files/urls'
import { Refusal } from '../refusal'
import { nameOf } from '../world/people'
import { storeReviews } from '../world/stores'

const FOLDER = 'evaluate'

/** The name of an uploaded file; throws unless the user has uploaded it. */
function getOwnFileName(uid: number, address: unknown): string {
  const name = decodeURIComponent(String(address ?? '').split(/[?#]/)[0].split('/').at(-1)!)
  if (findFile(FOLDER, name)?.uid !== uid)
    throw new Refusal('图片或视频已失效，请重新上传')
  return name
}

export function addReview({ actor, fields }: SignedInRequest, storeId: number): void {
  const [content, score] = [fields.text('content', ''), Number(fields.text('score'))]
  const media = fields.list<Partial<ReviewMedia> | undefined>('contentFile', [])
  if (![1, 2, 3, 4, 5].includes(score))
    throw new Refusal('请选择评分')
  if (content.length > STORE_LIMITS.review || media.length > STORE_LIMITS.media)
    throw new Refusal('评价内容过长')
  storeReviews.add({
    storeId,
    uid: actor.id,
    content,
    score,
    media: media.map((one): StoredMedia => Number(one?.type) === 1
      ? { video: getOwnFileName(actor.id, one?.video), videoImage: getOwnFileName(actor.id, one?.videoImage) }
      : { image: getOwnFileName(actor.id, one?.image) }),
    anonymous: fields.text('anonymity', '0') === '1',
    createTime: now(),
  })
}

/** A review for the app. Anonymous ones never contain the author, not even hidden in the response. */
export function toStoreEvaluate({ id, uid, content, score, media, anonymous, createTime }: Readonly<StoreReview>, request: SignedInRequest): StoreEvaluate {
  const address = (name: string) => fileUrl(request, FOLDER, name)
  return {
    id,
    content,
    score,
    contentImgList: media.map(one => 'image' in one
      ? { type: 0, image: address(one.image), video: '', videoImage: '' }
      : { type: 1, image: '', video: address(one.video), videoImage: address(one.videoImage) }),
    anonymity: anonymous,
    userName: anonymous ? '' : nameOf(uid),
    userAvatar: anonymous ? '' : avatarUrl(request, uid),
    createTime,
  }
}
