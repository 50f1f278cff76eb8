import type { SocketPacket } from '@/wire/packet'
import { formatDate } from '@/common/time/time'
import { showAlert } from '@/frame/overlays'
import { deactivateTopPage } from '@/frame/stack/stack'
import { openWelcomePage, remove_user, remove_user_no } from '@/session/signOut'
import { useUser } from '@/store/user'
import { closeConnection } from './connection'

/** Signs out on this device and shows the reason above the open page. */
async function signOutWithNotice(reason: string): Promise<void> {
  await remove_user_no()
  if (!useUser().token)
    deactivateTopPage()
  await showAlert(reason, { title: '登录提示' })
}

export async function signOutAfterOtherSignIn({ timestamp, content }: SocketPacket): Promise<void> {
  // Prevents reconnecting: the server has closed the connection and would refuse another one.
  closeConnection()
  const time = formatDate(timestamp, 'yyyy-mm-dd hh:MM:ss')
  await signOutWithNotice(`您的账号${time}在另外一台设备${content}上登录了，如果不是你本人操作，您的密码已经泄露，请及时修改密码`)
  if (!useUser().token)
    openWelcomePage()
}

export async function signOutDisabledAccount(): Promise<void> {
  await signOutWithNotice('您的账号您的账号已被系统禁用，将会退出登录，具体原因请联系管理员！')
  await remove_user()
}
