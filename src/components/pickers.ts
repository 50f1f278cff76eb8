import type { UploadFolder, UploadResult } from '@/api/upload'
import type { LocalFile } from '@/common/fileKinds'
import type { VideoInfo } from '@/platform/videoInfo'
import { upload_file } from '@/api/upload'
import { localFile } from '@/common/fileKinds'
import { siteinfo } from '@/config/siteinfo'
import { chooseAction, toast } from '@/frame/overlays'
import { CARD, PERMISSION_CARDS, withPermission } from '@/frame/permissions'
import { opensCamera, pickFiles } from '@/platform/camera'
import { isPlayed } from '@/platform/permissions'
import { onPhone } from '@/platform/shell'
import { readVideo } from '@/platform/videoInfo'

/** 0: the album only, 1: the camera only, 2: the user chooses */
export type PickMode = 0 | 1 | 2
export type LocalVideo = LocalFile & VideoInfo

const MB = 1024 * 1024
const LIMITS = {
  image: { mb: siteinfo.img_size, name: '图片' },
  video: { mb: siteinfo.video_size, name: '视频' },
}

/** Whether all files may be sent; says which limit one of them breaks. */
export function withinLimit(files: Blob[], kind: 'image' | 'video'): boolean {
  const { mb, name } = LIMITS[kind]
  const fits = files.every(file => file.size <= mb * MB)
  if (!fits)
    toast(`上传${name}不能超过${mb}M！`)
  return fits
}

async function choose(mode: PickMode, kind: 'image' | 'video', several: boolean): Promise<File[]> {
  if (mode !== 2 || !opensCamera)
    return pickFiles({ kind, camera: mode === 1, several })
  const chosen = await chooseAction([kind === 'image' ? '拍照' : '拍摄', '从手机相册选择'])
  return chosen === undefined ? [] : pickFiles({ kind, camera: chosen === 0, several })
}

/** An empty list when the user cancels, refuses the permission, or a file is too large. */
async function pick(mode: PickMode, kind: 'image' | 'video', count: number): Promise<File[]> {
  const index = mode === 0 ? CARD.photos : CARD.camera
  const open = () => choose(mode, kind, count > 1)
  // The picker of a browser needs no permission of its own.
  const asks = onPhone || isPlayed(PERMISSION_CARDS[index].permission)
  const files = await (asks ? withPermission(index, open) : open()) ?? []
  if (files.length > count)
    toast(`最多选择${count}${kind === 'image' ? '张图片' : '个视频'}`)
  const taken = files.slice(0, count)
  return withinLimit(taken, kind) ? taken : []
}

/** Picks pictures; an empty list when nothing was picked. `upload_file` makes them smaller and sends them. */
export async function camera_album(mode: PickMode = 2, count = 1): Promise<LocalFile[]> {
  return (await pick(mode, 'image', count)).map(file => localFile(file))
}

/** Picks one video, and uploads it at once when a folder is named. */
export async function video_camera_album(mode?: PickMode): Promise<LocalVideo[]>
export async function video_camera_album(mode: PickMode, folder: UploadFolder): Promise<UploadResult[]>
export async function video_camera_album(mode: PickMode = 2, folder?: UploadFolder): Promise<LocalVideo[] | UploadResult[]> {
  const [file] = await pick(mode, 'video', 1)
  if (!file)
    return []
  const video = localFile(file)
  if (folder)
    return upload_file([video], folder, 'video')
  try {
    return [{ ...video, ...await readVideo(video.url) }]
  }
  catch {
    toast('该视频无法播放，请换一个')
    return []
  }
}
