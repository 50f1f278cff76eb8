import { ref } from 'vue'
import { getUserId } from '@/api/friend'
import { getAvatar } from '@/store/avatars'

const PLACEHOLDER = '/static/login/user_icon_A.svg'

/**
 * The avatar of the account whose name or number the user has entered for signing in. `loadAvatar` requests it; without
 * such an account it is a placeholder.
 */
export function useEnteredAccountAvatar(account: () => string) {
  const avatar = ref(PLACEHOLDER)

  async function loadAvatar() {
    const requestedAccount = account()
    let avatarUrl = PLACEHOLDER
    try {
      avatarUrl = getAvatar((await getUserId(requestedAccount)).data)
    }
    catch { /* No such account; the request has already shown the error. */ }
    // Ignores a late response if the user has entered another account in the meantime.
    if (requestedAccount === account())
      avatar.value = avatarUrl
  }

  return { avatar, loadAvatar, resetAvatar: () => avatar.value = PLACEHOLDER }
}
