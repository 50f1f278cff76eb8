import type { ChosenFile, FileContent, PictureContent, VideoContent } from '@/features/chats/media'
import type { Parcel } from '@/features/files/outbox'
import { getFileType, getImageType, releaseFiles } from '@/common/fileKinds'
import { uniqueName } from '@/common/ids'
import { scaleImage } from '@/common/scaleImage'
import { camera_album, video_camera_album } from '@/components/pictures/pickers'
import { BUCKET } from '@/features/chats/media'
import { keepParcels } from '@/features/files/outbox'
import { askPage } from '@/frame/navigation'
import { toast, whileLoading } from '@/frame/overlays'
import { readPictureSize } from '@/platform/pictureSize'
import { takePoster } from '@/platform/videoInfo'
import { FORMAT } from '@/wire/formats'

const MOST_PICTURES = 9
const LONGEST_VIDEO_S = 61
/** One that this device can't read */
const UNKNOWN_SIZE = { width: 480, height: 480 }

/** Nothing is shown before it is written down: what was picked is never lost. */
export async function keep(parcels: Parcel[]): Promise<boolean> {
  try {
    await keepParcels(parcels)
    return true
  }
  catch (error) {
    console.error('outbox', error)
    toast('手机存储空间不足')
    return false
  }
}

/** Pictures, videos and files: each stands in the chat at once and leaves behind it. */
export function useMedia(send: (format: number, content: string) => Promise<void>) {
  async function sendPictures() {
    const picked = await camera_album(2, MOST_PICTURES)
    const sizes = await Promise.all(picked.map(({ url }) => readPictureSize(url)))
    releaseFiles(picked)
    const pictures = picked.map(({ file, name }, at) => {
      const [ending] = getImageType(name)
      const image = uniqueName() + ending
      const { width, height } = sizes[at] ?? UNKNOWN_SIZE
      const small = scaleImage(width, height)
      const thumb = sizes[at] ? uniqueName() + ending : image
      const content: PictureContent = { bucket: BUCKET, image, oh: height, ow: width, th: small.height, tw: small.width, thumb }
      const parcel: Parcel = { name: image, file, picture: true, copy: sizes[at] && { name: thumb, ...small } }
      return { content, parcel }
    })
    if (!await keep(pictures.map(({ parcel }) => parcel)))
      return
    for (const { content } of pictures)
      await send(FORMAT.picture, JSON.stringify(content))
  }

  async function sendVideo() {
    const [picked] = await video_camera_album(2, LONGEST_VIDEO_S)
    if (!picked)
      return
    const { file, url, width, height } = picked
    const duration = Math.round(picked.duration)
    if (duration > LONGEST_VIDEO_S)
      return toast(`上传视频不能超过${LONGEST_VIDEO_S}秒！`)
    const video = `${uniqueName()}.mp4`
    const image = `${uniqueName()}.png`
    const kept = await whileLoading('视频处理中', (async () => {
      // Without a poster it is still a video.
      const poster = await takePoster(url).catch(error => console.debug('poster', error))
      releaseFiles([picked])
      return { poster, done: await keep([...poster ? [{ name: image, file: poster, stays: true }] : [], { name: video, file }]) }
    })())
    if (!kept.done)
      return
    const content: VideoContent = {
      bucket: BUCKET,
      size: file.size,
      duration,
      mode: width > height ? 0 : 1,
      video,
      image: kept.poster ? image : '',
      height,
      width,
    }
    await send(FORMAT.video, JSON.stringify(content))
  }

  async function sendFile() {
    const chosen = await askPage<ChosenFile>('/pages/dialog/fileList')
    if (!chosen)
      return
    if (chosen.type === 'fileHis') {
      const { bucket, file, name, size } = chosen
      return send(FORMAT.file, JSON.stringify({ bucket, file, name, size }))
    }
    const { file, file: { name, size } } = chosen
    const content: FileContent = { bucket: BUCKET, file: uniqueName() + getFileType(name), name, size }
    // Sent as a file, a picture may be of any size: nobody shows it.
    if (await whileLoading('文件上传中...', keep([{ name: content.file, file: file.type.startsWith('image/') ? file.slice() : file }])))
      await send(FORMAT.file, JSON.stringify(content))
  }

  return { sendPictures, sendVideo, sendFile }
}
