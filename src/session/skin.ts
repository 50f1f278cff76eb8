import { watch } from 'vue'
import { getUserTheme } from '@/api/user'
import { get_user_skin_A } from '@/frame/tabBar/skin'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/** Applies the saved skin. With `fetch`, also the one that the user has selected on another device. */
export async function get_user_skin(fetch = false): Promise<void> {
  get_user_skin_A()
  if (!fetch || !useUser().token)
    return
  const { data } = await getUserTheme()
  setItem('user_skin', data ?? '')
  get_user_skin_A()
}

/** Applies the user's skin on signing in and removes it on signing out. */
export function applySkinOfUser(): void {
  const user = useUser()
  watch(() => user.token, () => get_user_skin(true).catch(error => console.debug('skin', error)), { immediate: true })
}
