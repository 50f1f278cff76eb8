import { watch } from 'vue'
import { getUserTheme } from '@/api/user'
import { get_user_skin_A } from '@/frame/tabBar/skin'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** Puts the stored skin on, and, when asked to, the one that the user chose on another device. */
export async function get_user_skin(fetch = false): Promise<void> {
  get_user_skin_A()
  if (!fetch || !useUser().token)
    return
  const { data } = await getUserTheme()
  setItem('user_skin', data ?? '')
  get_user_skin_A()
}

/** The skin belongs to who is signed in: it comes and goes with him. */
export function followSkin(): void {
  const user = useUser()
  watch(() => user.token, () => get_user_skin(true).catch(error => console.debug('skin', error)), { immediate: true })
}
