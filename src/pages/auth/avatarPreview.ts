import { ref } from 'vue'
import { getUserId } from '@/api/friend'
import { getAvatar } from '@/store/avatars'

const NOBODY = '/static/login/user_icon_A.svg'

/** The picture of whoever's account stands in the field. */
export function useAvatarPreview(account: () => string) {
  const avatar = ref(NOBODY)

  async function look() {
    const asked = account()
    let found = NOBODY
    try {
      found = getAvatar((await getUserId(asked)).data)
    }
    catch { /* The client has said that nobody is there. */ }
    // An answer that comes late is about another account.
    if (asked === account())
      avatar.value = found
  }

  return { avatar, look, forget: () => avatar.value = NOBODY }
}
