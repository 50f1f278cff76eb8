import type { PermissionName } from '@/platform/permissions'
import { reactive } from 'vue'
import { getPermissionState, requestPermission } from '@/platform/permissions'
import { jump_url } from '../navigation'
import { confirm } from '../overlays'

export interface PermissionCard {
  title: string
  content: string
  /** The permission's name in the dialog after a permanent refusal */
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

/** Callers select a card by its index. */
export const PERMISSION_CARDS: readonly PermissionCard[] = [
  permissionCard('存储空间/照片', PICTURES, 'photos'),
  permissionCard('相机', PICTURES, 'camera'),
  permissionCard('位置', '用于分享当前位置给好友、动态，获得附近的人、商家、直播', 'position'),
  permissionCard('麦克风', '用于聊天、会议、直播时的音频输入', 'microphone'),
  permissionCard('相机', '用于在使用 [扫一扫] 识别二维码等。你还可以在其他场景中访问摄像头进行拍摄照片和视频', 'camera'),
  permissionCard('日历', '需要日历权限以同步日程用于直播开播提醒通知', 'calendar'),
  permissionCard('悬浮窗', '用于应用后台运行时，直播悬浮窗的显示', 'overlay'),
]

export const PERMISSION_CARD_INDEX = { photos: 0, camera: 1, position: 2, microphone: 3, scan: 4, calendar: 5, overlay: 6 } as const

export const visiblePermissionCard = reactive({ show: false, index: 0 })

const CARD_DELAY_MS = 300

export const hidePermissionCard = (): void => {
  visiblePermissionCard.show = false
}

/**
 * Explains a permission and requests it. Returns whether it is granted; after a permanent refusal, opens the dialog
 * that leads to the settings. The caller hides the card when done.
 */
export async function storage_space_text(index: number = PERMISSION_CARD_INDEX.photos): Promise<boolean> {
  const { permission } = PERMISSION_CARDS[index]
  visiblePermissionCard.index = index
  visiblePermissionCard.show = false
  if (await getPermissionState(permission) === 'granted')
    return true
  await new Promise(resolve => setTimeout(resolve, CARD_DELAY_MS))
  visiblePermissionCard.show = true
  const state = await requestPermission(permission)
  if (state === 'granted') {
    if (index === PERMISSION_CARD_INDEX.microphone)
      visiblePermissionCard.show = false
    return true
  }
  if (state === 'blocked')
    jump_url('/pages/welfare/permission_box')
  else
    visiblePermissionCard.show = false
  return false
}

/** Asks before turning on the camera if the page was opened by a link instead of a tap. */
export const confirmCamera = async (byLink?: boolean): Promise<boolean> => !byLink || confirm('是否打开摄像头？', { confirmText: '打开' })

/** Requests a permission, runs `work` and hides the explanation. Returns undefined if refused. */
export async function withPermission<T>(index: number, work: () => Promise<T>): Promise<T | undefined> {
  if (!await storage_space_text(index))
    return undefined
  try {
    return await work()
  }
  finally {
    visiblePermissionCard.show = false
  }
}
