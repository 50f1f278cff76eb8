import type { PermissionName } from '@/platform/permissions'
import { reactive } from 'vue'
import { getPermissionState, requestPermission } from '@/platform/permissions'
import { openPageForResult } from '../navigation'
import { confirm } from '../overlays'
import { topPage } from '../stack/stack'

export interface PermissionCard {
  title: string
  content: string
  /** Name of the permission in the question whether to open the system settings, asked after a permanent refusal */
  permission_title: string
  permission: PermissionName
}

const PICTURES_EXPLANATION = '用于在添加、制作、上传、发布、分享、下载、搜索、识别图片和视频等场景中读取和写入相册和文件内容'

const permissionCard = (name: string, content: string, permission: PermissionName): PermissionCard => ({
  title: `${name}权限说明`,
  content,
  permission_title: `${name}权限`,
  permission,
})

/** Texts that explain why the app asks for a permission. Callers select one with `PERMISSION_CARD_INDEX`. */
export const PERMISSION_CARDS: readonly PermissionCard[] = [
  permissionCard('存储空间/照片', PICTURES_EXPLANATION, 'photos'),
  permissionCard('相机', PICTURES_EXPLANATION, 'camera'),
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
 * Shows a card that explains a permission, requests the permission and returns whether it is granted. After a permanent
 * refusal, opens the page that leads to the system settings. If it is granted, the caller must hide the card when done.
 */
export async function storage_space_text(index: number = PERMISSION_CARD_INDEX.photos): Promise<boolean> {
  const { permission } = PERMISSION_CARDS[index]
  const page = topPage()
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
  // Unless the user has left the page meanwhile. Like a page that returns a result, this one isn't opened again by a
  // reload.
  if (state === 'blocked' && topPage() === page)
    openPageForResult('/pages/welfare/permission_box')
  else
    visiblePermissionCard.show = false
  return false
}

/**
 * Asks before turning on the camera if the page was opened by a link, which any website can contain. After a tap in the
 * app, returns true without asking.
 */
export const confirmCameraOpenedByLink = async (byLink?: boolean): Promise<boolean> => !byLink || confirm('是否打开摄像头？', { confirmText: '打开' })

/**
 * Explains and requests a permission, and runs `work` if it is granted. Returns the result of `work`, or undefined
 * after a refusal.
 */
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
