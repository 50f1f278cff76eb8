import { jump_url } from '@/frame/navigation'
import { hint_text, withLoadingMask } from '@/frame/overlays'
import { createStillOnPageCheck } from '@/frame/stillOnPageCheck'
import { useRoot } from '@/store/root'
import { get_kvt_user } from './records'

/**
 * Returns whether the user has linked a Quorvel account, which points, gifts and charity need. Otherwise opens the page
 * for linking one.
 */
export async function ensureQuorvelAccountLinked(): Promise<boolean> {
  if (useRoot().kvt_user.kvtUsername)
    return true
  const canContinue = createStillOnPageCheck()
  try {
    const { kvtUsername } = await withLoadingMask('请稍候...', get_kvt_user())
    if (!await canContinue())
      return false
    if (!kvtUsername)
      jump_url('/pages/welfare/kvt_user_box')
    return !!kvtUsername
  }
  catch (error) {
    const { message } = error as Error
    if (message)
      hint_text(message)
    return false
  }
}

export const wrapWithQuorvelAccountCheck = (open: () => unknown) => async () => await ensureQuorvelAccountLinked() && open()
