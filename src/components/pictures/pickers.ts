import type { UploadResult } from '@/api/upload'
import type { LocalFile } from '@/common/files'
import type { VideoInfo } from '@/platform/videos'
import type { UploadFolder } from '@/wire/upload'
import { upload_file } from '@/api/upload'
import { revokeFileUrls, toFileWithPreview } from '@/common/files'
import { siteinfo } from '@/config/siteinfo'
import { PERMISSION_CARD_INDEX, PERMISSION_CARDS, withPermission } from '@/frame/above/permissions'
import { hint_text, showActionSheet, toast } from '@/frame/overlays'
import { convertSvgToPng } from '@/platform/compressPicture'
import { isPermissionSimulated } from '@/platform/permissions'
import { canOpenCamera, pickFiles } from '@/platform/pickFiles'
import { readPictureSize } from '@/platform/pictureSize'
import { isNativeApp, platform } from '@/platform/platform'
import { readVideoInfo } from '@/platform/videos'

/** Where pictures and videos come from. 0: album only, 1: camera only, 2: the user chooses */
export type PickMode = 0 | 1 | 2
export type LocalVideo = LocalFile & VideoInfo

const MB = 1024 * 1024
const LIMITS = {
  image: { mb: siteinfo.img_size, name: '图片' },
  video: { mb: siteinfo.video_size, name: '视频' },
}

/** Returns whether all files are small enough; otherwise shows the limit. */
function ensureWithinLimit(files: Blob[], kind: 'image' | 'video'): boolean {
  const { mb, name } = LIMITS[kind]
  const fits = files.every(file => file.size <= mb * MB)
  if (!fits)
    toast(`上传${name}不能超过${mb}M！`)
  return fits
}

interface PickedFiles {
  files: File[]
  /** Whether the files were just taken with the camera */
  isNew: boolean
}

/**
 * Returns true for the camera and false for the album; asks the user if `mode` allows both, and returns undefined if
 * the user cancels.
 */
async function chooseSource(mode: PickMode, kind: 'image' | 'video'): Promise<boolean | undefined> {
  if (mode !== 2 || !canOpenCamera)
    return mode === 1
  const chosen = await showActionSheet([kind === 'image' ? '拍照' : '拍摄', '从手机相册选择'])
  return chosen === undefined ? undefined : chosen === 0
}

/**
 * Lets the user pick pictures or a video. Returns an empty list if the user cancels, refuses the permission, or a file
 * is too large.
 */
async function pick(mode: PickMode, kind: 'image' | 'video', count: number): Promise<PickedFiles> {
  const index = mode === 0 ? PERMISSION_CARD_INDEX.photos : PERMISSION_CARD_INDEX.camera
  // File pickers in browsers need no permission.
  const needsPermission = isNativeApp || isPermissionSimulated(PERMISSION_CARDS[index].permission)
  const runWithPermission = <T>(work: () => Promise<T>) => needsPermission ? withPermission(index, work) : work()
  const open = async (camera?: boolean): Promise<PickedFiles> =>
    camera === undefined ? { files: [], isNew: false } : { files: await pickFiles({ kind, camera, multiple: count > 1 }), isNew: camera }

  async function choose() {
    if (platform !== 'ios')
      return runWithPermission(async () => open(await chooseSource(mode, kind)))
    // On iPhones the album needs no permission, so the user chooses first: a refused camera permission must not block
    // the album.
    const camera = await chooseSource(mode, kind)
    return camera ? runWithPermission(() => open(camera)) : open(camera)
  }

  const { files, isNew } = await choose() ?? { files: [], isNew: false }
  if (files.length > count)
    toast(`最多选择${count}${kind === 'image' ? '张图片' : '个视频'}`)
  const taken = files.slice(0, count)
  return { files: ensureWithinLimit(taken, kind) ? taken : [], isNew }
}

/** Lets the user pick pictures; returns an empty list if none was picked. `upload_file` compresses and uploads them. */
export async function camera_album(mode: PickMode = 2, count = 1): Promise<LocalFile[]> {
  const { files } = await pick(mode, 'image', count)
  return (await Promise.all(files.map(convertSvgToPng))).map(file => toFileWithPreview(file))
}

/**
 * Lets the user pick pictures that others will see in a post or form. Refuses those that this device can't display, such
 * as HEIC in some browsers, because others might only see an empty field.
 */
export async function pickDisplayablePictures(mode?: PickMode, count?: number): Promise<LocalFile[]> {
  const picked = await camera_album(mode, count)
  const sizes = await Promise.all(picked.map(({ url }) => readPictureSize(url)))
  const refused = picked.filter((_, at) => !sizes[at])
  if (refused.length)
    hint_text('这张图片无法打开，请换一张')
  revokeFileUrls(refused)
  return picked.filter(picture => !refused.includes(picture))
}

/** How much longer than the limit a new recording may be */
const TOLERANCE_S = 1

/**
 * Lets the user pick a video; returns an empty list if none was picked or it can't be used. With `folder` it's uploaded
 * at once. `maxSeconds` limits new recordings, not videos from the album.
 */
export async function video_camera_album(mode?: PickMode, maxSeconds?: number): Promise<LocalVideo[]>
export async function video_camera_album(mode: PickMode, maxSeconds: number, folder: UploadFolder): Promise<UploadResult[]>
export async function video_camera_album(mode: PickMode = 2, maxSeconds = 60, folder?: UploadFolder): Promise<LocalVideo[] | UploadResult[]> {
  const { files: [file], isNew } = await pick(mode, 'video', 1)
  if (!file)
    return []
  const video = toFileWithPreview(file)
  const info = await readVideoInfo(video.url).catch(() => undefined)
  if (isNew && info && info.duration > maxSeconds + TOLERANCE_S) {
    toast(`拍摄的视频不能超过${maxSeconds}秒`)
    return []
  }
  if (folder)
    return upload_file([video], folder, 'video')
  if (info)
    return [{ ...video, ...info }]
  toast('该视频无法播放，请换一个')
  return []
}
