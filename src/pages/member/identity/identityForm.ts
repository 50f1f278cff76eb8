import type { OF_PARTNER, TYPED } from '@/wire/userAttestation'
import { reactive } from 'vue'
import { verifyIdentity } from '@/features/profile/verifyIdentity'
import { hint_text } from '@/frame/overlays'
import { useSubmit } from '@/frame/submit'

export interface IdentityForm {
  name: string
  cardNo: string
  agreed: boolean
}

const DONE = '实名认证成功'

/** What proves who the user is, and where that leads; `atOnce` doesn't wait until the success has been read. */
export function useIdentityForm(close: true | (() => unknown), atOnce = false) {
  const form = reactive<IdentityForm>({ name: '', cardNo: '', agreed: false })

  const { is_load, submit } = useSubmit(async (isKvtVerify: typeof OF_PARTNER | typeof TYPED) => {
    await verifyIdentity({ name: form.name.trim(), cardNo: form.cardNo.trim(), isKvtVerify })
    if (atOnce)
      hint_text(DONE, 'success')
  }, atOnce ? { close } : { success: DONE, close })

  function verify(isKvtVerify: typeof OF_PARTNER | typeof TYPED) {
    if (!form.name.trim())
      hint_text('请输入姓名')
    else if (!form.cardNo.trim())
      hint_text('请输入身份证号')
    else if (!form.agreed)
      hint_text('请同意并阅读《用户服务协议》')
    else
      submit(isKvtVerify)
  }

  return { form, is_load, verify }
}
