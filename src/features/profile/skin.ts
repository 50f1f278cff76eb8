import { setUserTheme } from '@/api/user'
import { get_user_skin_A } from '@/frame/tabBar/skin'
import { setItem } from '@/store/cache'

/** Dresses the app, here and on the user's other devices. */
export async function wearSkin(id: string): Promise<void> {
  await setUserTheme(id)
  setItem('user_skin', id)
  get_user_skin_A()
}
