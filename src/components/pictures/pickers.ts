import type { UploadResult } from '@/api/upload'
import type { LocalFile } from '@/common/fileKinds'
import type { VideoInfo } from '@/platform/videoInfo'
import type { UploadFolder } from '@/wire/upload'
import { upload_file } from '@/api/upload'
import { localFile } from '@/common/fileKinds'
import { siteinfo } from '@/config/siteinfo'
import { CARD, PERMISSION_CARDS, withPermission } from '@/frame/above/permissions'
import { chooseAction, toast } from '@/frame/overlays'
import { opensCamera, pickFiles } from '@/platform/camera'
import { isPlayed } from '@/platform/permissions'
import { onPhone, shell } from '@/platform/shell'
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
function withinLimit(files: Blob[], kind: 'image' | 'video'): boolean {
  const { mb, name } = LIMITS[kind]
  const fits = files.every(file => file.size <= mb * MB)
  if (!fits)
    toast(`上传${name}不能超过${mb}M！`)
  return fits
}

interface Picked {
  files: File[]
  /** Taken with the camera just now */
  fresh: boolean
}

/** Whether the user wants the camera; nothing when he thinks better of it. */
async function wantsCamera(mode: PickMode, kind: 'image' | 'video'): Promise<boolean | undefined> {
  if (mode !== 2 || !opensCamera)
    return mode === 1
  const chosen = await chooseAction([kind === 'image' ? '拍照' : '拍摄', '从手机相册选择'])
  return chosen === undefined ? undefined : chosen === 0
}

/** An empty list when the user cancels, refuses the permission, or a file is too large. */
async function pick(mode: PickMode, kind: 'image' | 'video', count: number): Promise<Picked> {
  const index = mode === 0 ? CARD.photos : CARD.camera
  // The picker of a browser needs no permission of its own.
  const asks = onPhone || isPlayed(PERMISSION_CARDS[index].permission)
  const allowed = <T>(work: () => Promise<T>) => asks ? withPermission(index, work) : work()
  const open = async (camera?: boolean): Promise<Picked> =>
    camera === undefined ? { files: [], fresh: false } : { files: await pickFiles({ kind, camera, several: count > 1 }), fresh: camera }

  async function choose() {
    if (shell !== 'ios')
      return allowed(async () => open(await wantsCamera(mode, kind)))
    // An iPhone asks for the camera once and for all, and its album needs no permission.
    const camera = await wantsCamera(mode, kind)
    return camera ? allowed(() => open(camera)) : open(camera)
  }

  const { files, fresh } = await choose() ?? { files: [], fresh: false }
  if (files.length > count)
    toast(`最多选择${count}${kind === 'image' ? '张图片' : '个视频'}`)
  const taken = files.slice(0, count)
  return { files: withinLimit(taken, kind) ? taken : [], fresh }
}

/** Picks pictures; an empty list when nothing was picked. `upload_file` makes them smaller and sends them. */
export async function camera_album(mode: PickMode = 2, count = 1): Promise<LocalFile[]> {
  return (await pick(mode, 'image', count)).files.map(file => localFile(file))
}

/** Cameras stop a little late. */
const GRACE_S = 1

/** Picks one video, and uploads it at once when a folder is named. A recording may last `longest` seconds; the album's videos any time. */
export async function video_camera_album(mode?: PickMode, longest?: number): Promise<LocalVideo[]>
export async function video_camera_album(mode: PickMode, longest: number, folder: UploadFolder): Promise<UploadResult[]>
export async function video_camera_album(mode: PickMode = 2, longest = 60, folder?: UploadFolder): Promise<LocalVideo[] | UploadResult[]> {
  const { files: [file], fresh } = await pick(mode, 'video', 1)
  if (!file)
    return []
  const video = localFile(file)
  const info = await readVideo(video.url).catch(() => undefined)
  if (fresh && info && info.duration > longest + GRACE_S) {
    toast(`拍摄的视频不能超过${longest}秒`)
    return []
  }
  if (folder)
    return upload_file([video], folder, 'video')
  if (info)
    return [{ ...video, ...info }]
  toast('该视频无法播放，请换一个')
  return []
}
