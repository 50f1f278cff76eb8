/*
 * Turns a draft into a moment on the server. The files go up first, because the moment refers to
 * them by the bucket and name that each upload returns; the names, sizes and type are then packed
 * into one JSON text and posted together with the words, the visibility and the place. A failed
 * upload stops everything before the post.
 */
import type { PickedMedia } from '../media/picked'
import type { MomentImage, MomentVideo } from './media'
import type { Place } from '@/wire/map'
import type { MomentVisibility, NewMoment } from '@/wire/moment'
import { postPubFz } from '@/api/moment'
import { upload_file } from '@/api/upload'
import { scaleImage } from '@/common/scaleImage'
import { readDevice } from '@/platform/device'
import { readPictureSize } from '@/platform/pictureSize'
import { MOMENT_TYPE, SOME, SOME_NOT } from '@/wire/moment'

export interface MomentDraft {
  text: string
  media: PickedMedia
  place?: Place
  visibleType: MomentVisibility
  /** The friends of a partial choice */
  chosen: number[]
}

export const isPartial = (visibleType: MomentVisibility): boolean => visibleType === SOME || visibleType === SOME_NOT

/**
 * The poster is split off and uploaded on its own. Only its name is kept: `videoOf` builds both
 * addresses from the video's bucket, so both files must lie in the same one.
 */
async function sendVideo({ poster, ...video }: NonNullable<PickedMedia['video']>): Promise<MomentVideo> {
  const [{ bucket, name }] = await upload_file([video], 'album', 'video')
  const [{ name: image }] = await upload_file([poster], 'album')
  const { width, height, duration, file } = video
  // A length of 12.6 seconds is sent as 13. A square video gets mode 1, as only a width greater
  // than the height gives 0.
  return { bucket, video: name, image, size: file.size, duration: Math.round(duration), mode: width > height ? 0 : 1, width, height }
}

async function sendPictures(pictures: PickedMedia['pictures']): Promise<MomentImage[]> {
  const sizes = await Promise.all(pictures.map(({ url }) => readPictureSize(url)))
  const uploaded = await upload_file(pictures, 'album')
  // Sizes and uploads are paired by position, so the upload must return its results in the order
  // of `pictures`.
  return uploaded.map(({ bucket, name }, at) => {
    const { width: ow, height: oh } = sizes[at] ?? { width: 0, height: 0 }
    const { width: tw, height: th } = scaleImage(ow, oh)
    return { bucket, image: name, thumb: name, ow, oh, tw, th }
  })
}

async function sendMedia({ pictures, video }: PickedMedia): Promise<Pick<NewMoment, 'type' | 'content'>> {
  if (video)
    return { type: MOMENT_TYPE.video, content: JSON.stringify(await sendVideo(video)) }
  if (!pictures.length)
    return { type: MOMENT_TYPE.text }
  const images = await sendPictures(pictures)
  // Several pictures are sent as a list, a single one as a bare object; `readMedia` accepts both
  // forms.
  return images.length > 1
    ? { type: MOMENT_TYPE.pictures, content: JSON.stringify(images) }
    : { type: MOMENT_TYPE.picture, content: JSON.stringify(images[0]) }
}

/** Brings the files to the server and then the moment. */
export async function publishMoment({ text, media, place, visibleType, chosen }: MomentDraft): Promise<void> {
  // The longitude comes first: "113.2,23.1" gives `lng` "113.2" and `lat` "23.1", both still
  // texts.
  const [lng, lat] = place?.location.split(',') ?? []
  const moment = {
    ...await sendMedia(media),
    text,
    visibleType,
    metadata: JSON.stringify({ device: (await readDevice()).deviceModel, location: {}, ...isPartial(visibleType) && { visibleList: chosen } }),
    ...place?.name && { lng, lat, address: place.address, addressName: place.name },
  }
  await postPubFz(moment)
}
