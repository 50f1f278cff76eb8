import { ref } from 'vue'
import { getUserId } from '@/api/friend'
import { getAvatar } from '@/store/avatars'

const PLACEHOLDER = '/static/login/user_icon_A.svg'

/** Displays the avatar of the account that the user has entered. */
export function useAvatarPreview(account: () => string) {
  const avatar = ref(PLACEHOLDER)

  async function loadAvatar() {
    const requestedAccount = account()
    let found = PLACEHOLDER
    try {
      found = getAvatar((await getUserId(requestedAccount)).data)
    }
    catch { /* No such account; the request has already shown the error. */ }
    // The user may have entered another account in the meantime.
    if (requestedAccount === account())
      avatar.value = found
  }

  return { avatar, loadAvatar, resetAvatar: () => avatar.value = PLACEHOLDER }
}
