import { watch } from 'vue'
import { getUserTheme } from '@/api/user'
import { get_user_skin_A } from '@/frame/tabBar/skin'
import { setItem } from '@/store/cache'
import { useUser } from '@/store/user'

/**
 * Applies the skin saved on this device. With `fetch`, then also fetches and applies the skin that the user has
 * selected, perhaps on another device.
 */
export async function get_user_skin(fetch = false): Promise<void> {
  get_user_skin_A()
  if (!fetch || !useUser().token)
    return
  const { data } = await getUserTheme()
  setItem('user_skin', data ?? '')
  get_user_skin_A()
}

/** Whenever a user signs in, applies the skin that the user has selected; after signing out, the classic one. */
export function applySkinOnUserChange(): void {
  const user = useUser()
  watch(() => user.token, () => get_user_skin(true).catch(error => console.debug('skin', error)), { immediate: true })
}
