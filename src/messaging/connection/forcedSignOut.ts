import type { SocketPacket } from '@/wire/packet'
import { formatDate } from '@/common/time/time'
import { showAlert } from '@/frame/overlays'
import { openWelcomePage, remove_user, remove_user_no } from '@/session/signOut'
import { useUser } from '@/store/user'
import { closeConnection } from './connection'

const TITLE = { title: '登录提示' }

export async function signOutAfterOtherSignIn({ timestamp, content }: SocketPacket): Promise<void> {
  // Prevents reconnecting: the server has closed the connection and would refuse another one.
  closeConnection()
  await remove_user_no()
  const time = formatDate(timestamp, 'yyyy-mm-dd hh:MM:ss')
  await showAlert(`您的账号${time}在另外一台设备${content}上登录了，如果不是你本人操作，您的密码已经泄露，请及时修改密码`, TITLE)
  if (!useUser().token)
    openWelcomePage()
}

export async function signOutDisabledAccount(): Promise<void> {
  await remove_user_no()
  await showAlert('您的账号您的账号已被系统禁用，将会退出登录，具体原因请联系管理员！', TITLE)
  await remove_user()
}
