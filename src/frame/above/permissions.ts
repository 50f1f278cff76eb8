import type { PermissionName } from '@/platform/permissions'
import { reactive } from 'vue'
import { grantOf, request } from '@/platform/permissions'
import { jump_url } from '../navigation'
import { confirm } from '../overlays'

export interface PermissionCard {
  title: string
  content: string
  /** What the permission is called in the dialog that follows a refusal for good */
  permission_title: string
  permission: PermissionName
}

const PICTURES = '用于在添加、制作、上传、发布、分享、下载、搜索、识别图片和视频等场景中读取和写入相册和文件内容'

const permissionCard = (name: string, content: string, permission: PermissionName): PermissionCard => ({
  title: `${name}权限说明`,
  content,
  permission_title: `${name}权限`,
  permission,
})

/** Callers choose a card by its place. */
export const PERMISSION_CARDS: readonly PermissionCard[] = [
  permissionCard('存储空间/照片', PICTURES, 'photos'),
  permissionCard('相机', PICTURES, 'camera'),
  permissionCard('位置', '用于分享当前位置给好友、动态，获得附近的人、商家、直播', 'position'),
  permissionCard('麦克风', '用于聊天、会议、直播时的音频输入', 'microphone'),
  permissionCard('相机', '用于在使用 [扫一扫] 识别二维码等。你还可以在其他场景中访问摄像头进行拍摄照片和视频', 'camera'),
  permissionCard('日历', '需要日历权限以同步日程用于直播开播提醒通知', 'calendar'),
  permissionCard('悬浮窗', '用于应用后台运行时，直播悬浮窗的显示', 'overlay'),
]

export const CARD = { photos: 0, camera: 1, position: 2, microphone: 3, scan: 4, calendar: 5, overlay: 6 } as const

export const card = reactive({ show: false, index: 0 })

const CARD_AFTER_MS = 300

export const hidePermissionCard = (): void => {
  card.show = false
}

/**
 * Explains a permission and asks for it. Answers whether it is granted; a refusal for good also
 * opens the dialog that leads to the settings. The card stays until the work that needed it ends.
 */
export async function storage_space_text(index: number = CARD.photos): Promise<boolean> {
  const { permission } = PERMISSION_CARDS[index]
  card.index = index
  card.show = false
  if (await grantOf(permission) === 'granted')
    return true
  await new Promise(resolve => setTimeout(resolve, CARD_AFTER_MS))
  card.show = true
  const state = await request(permission)
  if (state === 'granted') {
    if (index === CARD.microphone)
      card.show = false
    return true
  }
  if (state === 'blocked')
    jump_url('/pages/welfare/permission_box')
  else
    card.show = false
  return false
}

/** A page that shows the camera at once does so by a tap: whoever came by a link hasn't made one. */
export const agreesToCamera = async (byLink?: boolean): Promise<boolean> => !byLink || confirm('是否打开摄像头？', { confirmText: '打开' })

/** Explains, asks, does the work, and takes the card away on every path. Nothing when it was refused. */
export async function withPermission<T>(index: number, work: () => Promise<T>): Promise<T | undefined> {
  if (!await storage_space_text(index))
    return undefined
  try {
    return await work()
  }
  finally {
    card.show = false
  }
}
