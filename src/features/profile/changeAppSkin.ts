import { setUserTheme } from '@/api/user'
import { get_user_skin_A } from '@/frame/tabBar/skin'
import { setItem } from '@/store/cache'

/** Sets the app's skin for all of the user's devices, and applies it on this one. */
export async function changeAppSkin(id: string): Promise<void> {
  await setUserTheme(id)
  setItem('user_skin', id)
  get_user_skin_A()
}
