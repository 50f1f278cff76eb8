/*
 * Publishes a draft in two stages: it uploads the video or the pictures, then posts a moment whose
 * `content` describes the uploaded files. The kind of media decides the moment's type, and a video
 * takes precedence over pictures. Nothing is posted until the uploads have succeeded, so an error
 * on the way leaves no moment that points to absent files.
 */
import type { PickedMedia } from '../media/pickedMedia'
import type { MomentImage, MomentVideo } from './momentMedia'
import type { Place } from '@/wire/map'
import type { MomentVisibility, NewMoment } from '@/wire/moment'
import { postPubFz } from '@/api/moment'
import { upload_file } from '@/api/upload'
import { scaleImage } from '@/common/scaleImage'
import { getDeviceInfo } from '@/platform/device'
import { readPictureSize } from '@/platform/pictureSize'
import { HIDDEN_FROM_CHOSEN, MOMENT_TYPE, VISIBLE_TO_CHOSEN } from '@/wire/moment'

export interface MomentDraft {
  text: string
  media: PickedMedia
  /**
   * `location` must be a text with the longitude before the latitude, separated by a comma. A
   * place without a name is left out of the moment.
   */
  place?: Place
  visibleType: MomentVisibility
  /**
   * Ids of the friends who alone can see the moment (`VISIBLE_TO_CHOSEN`), or who can't see it (`HIDDEN_FROM_CHOSEN`)
   */
  chosen: number[]
}

/**
 * Decides whether `chosen` is sent at all; for other kinds of visibility the list is ignored, even
 * if it still holds ids.
 */
export const needsChosenFriends = (visibleType: MomentVisibility): boolean => visibleType === VISIBLE_TO_CHOSEN || visibleType === HIDDEN_FROM_CHOSEN

async function uploadVideo({ poster, ...video }: NonNullable<PickedMedia['video']>): Promise<MomentVideo> {
  const [{ bucket, name }] = await upload_file([video], 'album', 'video')
  // Uploaded separately from the video, but stored without a bucket of its own: `toVideo` looks
  // for the poster in the video's bucket.
  const [{ name: image }] = await upload_file([poster], 'album')
  const { width, height, duration, file } = video
  return { bucket, video: name, image, size: file.size, duration: Math.round(duration), mode: width > height ? 0 : 1, width, height }
}

async function uploadPictures(pictures: PickedMedia['pictures']): Promise<MomentImage[]> {
  const sizes = await Promise.all(pictures.map(({ url }) => readPictureSize(url)))
  const uploaded = await upload_file(pictures, 'album')
  return uploaded.map(({ bucket, name }, at) => {
    // A missing size becomes 0 × 0, so that the picture is still published. The index ties each
    // size to its upload, which requires both lists to have the same order.
    const { width: ow, height: oh } = sizes[at] ?? { width: 0, height: 0 }
    const { width: tw, height: th } = scaleImage(ow, oh)
    // Original and preview name the same file; `tw` and `th` are only the scaled dimensions that
    // `toPicture` later uses for display.
    return { bucket, image: name, thumb: name, ow, oh, tw, th }
  })
}

async function uploadMedia({ pictures, video }: PickedMedia): Promise<Pick<NewMoment, 'type' | 'content'>> {
  if (video)
    return { type: MOMENT_TYPE.video, content: JSON.stringify(await uploadVideo(video)) }
  // Without media there is no `content` key. This check also ensures that `images[0]` below is
  // reached only when something was picked.
  if (!pictures.length)
    return { type: MOMENT_TYPE.text }
  const images = await uploadPictures(pictures)
  return images.length > 1
    ? { type: MOMENT_TYPE.pictures, content: JSON.stringify(images) }
    : { type: MOMENT_TYPE.picture, content: JSON.stringify(images[0]) }
}

/** Uploads the pictures or video, then publishes the moment. */
export async function publishMoment({ text, media, place, visibleType, chosen }: MomentDraft): Promise<void> {
  const [lng, lat] = place?.location.split(',') ?? []
  // The media is awaited first within this literal, so the device is queried only after the
  // uploads. Spreading `false` or `undefined` adds nothing, which is how `visibleList` and the
  // place drop out when they don't apply.
  const moment = {
    ...await uploadMedia(media),
    text,
    visibleType,
    metadata: JSON.stringify({ device: (await getDeviceInfo()).deviceModel, location: {}, ...needsChosenFriends(visibleType) && { visibleList: chosen } }),
    ...place?.name && { lng, lat, address: place.address, addressName: place.name },
  }
  await postPubFz(moment)
}
