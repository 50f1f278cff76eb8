import type { ChosenFile, FileContent, PictureContent, VideoContent } from '@/features/chats/media'
import type { OutgoingFile } from '@/features/files/outbox'
import { getImageType, revokeFileUrls } from '@/common/files'
import { createRandomId } from '@/common/ids'
import { scaleImage } from '@/common/scaleImage'
import { camera_album, video_camera_album } from '@/components/pictures/pickers'
import { CHAT_BUCKET } from '@/features/chats/media'
import { storeOutgoingFiles } from '@/features/files/outbox'
import { openPageForResult } from '@/frame/navigation'
import { toast, withLoadingMask } from '@/frame/overlays'
import { readPictureSize } from '@/platform/pictureSize'
import { createVideoPoster } from '@/platform/videos'
import { FORMAT } from '@/wire/formats'

const MAX_PICTURES = 9
const MAX_VIDEO_S = 61
/** Width and height to send with a picture whose size this device can't read */
const FALLBACK_SIZE = { width: 480, height: 480 }

/**
 * Saves files on this device for upload before their message is displayed, so that they survive a restart. If the
 * storage is full, shows a toast and returns false.
 */
export async function saveForUploadOrToast(files: OutgoingFile[]): Promise<boolean> {
  try {
    await storeOutgoingFiles(files)
    return true
  }
  catch (error) {
    console.error('outbox', error)
    toast('手机存储空间不足')
    return false
  }
}

/**
 * Returns functions that let the user choose pictures, a video or a file, and send them. Each message appears
 * immediately and is uploaded in the background.
 */
export function createPickAndSendActions(send: (format: number, content: string) => Promise<void>) {
  async function sendPictures() {
    const picked = await camera_album(2, MAX_PICTURES)
    const sizes = await Promise.all(picked.map(({ url }) => readPictureSize(url)))
    revokeFileUrls(picked)
    const pictures = picked.map(({ file, name }, at) => {
      const [ending] = getImageType(name)
      const image = createRandomId() + ending
      const { width, height } = sizes[at] ?? FALLBACK_SIZE
      const small = scaleImage(width, height)
      const thumb = sizes[at] ? createRandomId() + ending : image
      const content: PictureContent = { bucket: CHAT_BUCKET, image, oh: height, ow: width, th: small.height, tw: small.width, thumb }
      const outgoing: OutgoingFile = { name: image, file, picture: true, copy: sizes[at] && { name: thumb, ...small } }
      return { content, outgoing }
    })
    if (!await saveForUploadOrToast(pictures.map(({ outgoing }) => outgoing)))
      return
    for (const { content } of pictures)
      await send(FORMAT.picture, JSON.stringify(content))
  }

  async function sendVideo() {
    const [picked] = await video_camera_album(2, MAX_VIDEO_S)
    if (!picked)
      return
    const { file, url, width, height } = picked
    const duration = Math.round(picked.duration)
    if (duration > MAX_VIDEO_S)
      return toast(`上传视频不能超过${MAX_VIDEO_S}秒！`)
    const video = `${createRandomId()}.mp4`
    const image = `${createRandomId()}.png`
    const prepared = await withLoadingMask('视频处理中', (async () => {
      // If no poster can be created, the video is sent without one.
      const poster = await createVideoPoster(url).catch(error => console.debug('poster', error))
      revokeFileUrls([picked])
      return { poster, done: await saveForUploadOrToast([...poster ? [{ name: image, file: poster, stays: true }] : [], { name: video, file, video: true }]) }
    })())
    if (!prepared.done)
      return
    const content: VideoContent = {
      bucket: CHAT_BUCKET,
      size: file.size,
      duration,
      mode: width > height ? 0 : 1,
      video,
      image: prepared.poster ? image : '',
      height,
      width,
    }
    await send(FORMAT.video, JSON.stringify(content))
  }

  async function sendFile() {
    const chosen = await openPageForResult<ChosenFile>('/pages/dialog/fileList')
    if (!chosen)
      return
    if (chosen.type === 'fileHis') {
      const { bucket, file, name, size } = chosen
      return send(FORMAT.file, JSON.stringify({ bucket, file, name, size }))
    }
    const { file, file: { name, size } } = chosen
    // Without this limit, a name without an extension would be added whole, and the file couldn't be stored.
    const [extension = ''] = /\.[a-z\d]{1,8}$/i.exec(name) ?? []
    const content: FileContent = { bucket: CHAT_BUCKET, file: createRandomId() + extension, name, size }
    // `slice` removes the type of a picture, so that the server's size limit for pictures doesn't apply: a picture that
    // is sent as a file isn't displayed.
    if (await withLoadingMask('文件上传中...', saveForUploadOrToast([{ name: content.file, file: file.type.startsWith('image/') ? file.slice() : file }])))
      await send(FORMAT.file, JSON.stringify(content))
  }

  return { sendPictures, sendVideo, sendFile }
}
