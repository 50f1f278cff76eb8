/*
 * Holds a name, a card number and a consent in a reactive object and sends them off for
 * verification. `verify` checks them first and only then calls `submit`, which hands trimmed
 * copies to `verifyIdentity`. The two arguments decide what `useSubmit` does after success.
 */
import type { ENTERED_BY_USER, FROM_PARTNER } from '@/wire/userAttestation'
import { reactive } from 'vue'
import { verifyIdentity } from '@/features/profile/verifyIdentity'
import { hint_text } from '@/frame/overlays'
import { useSubmit } from '@/frame/submit'

export interface IdentityForm {
  name: string
  cardNo: string
  agreed: boolean
}

const SUCCESS_TEXT = '实名认证成功'

/**
 * The form for identity verification. After success, the page closes or `close` runs: once the success message has
 * disappeared, or immediately with `closesAtOnce`.
 */
export function useIdentityForm(close: true | (() => unknown), closesAtOnce = false) {
  const form = reactive<IdentityForm>({ name: '', cardNo: '', agreed: false })

  const { is_load, submit } = useSubmit(async (isKvtVerify: typeof FROM_PARTNER | typeof ENTERED_BY_USER) => {
    await verifyIdentity({ name: form.name.trim(), cardNo: form.cardNo.trim(), isKvtVerify })
    // `useSubmit` gets no `success` text in this case, so the message has to be displayed here.
    if (closesAtOnce)
      hint_text(SUCCESS_TEXT, 'success')
  }, closesAtOnce ? { close } : { success: SUCCESS_TEXT, close })

  // The first missing entry ends the chain, so one hint appears at a time. A name of spaces counts
  // as missing.
  function verify(isKvtVerify: typeof FROM_PARTNER | typeof ENTERED_BY_USER) {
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
