import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { hint_text, whileLoading } from '@/frame/overlays'
import { useRoot } from '@/store/root'
import { get_kvt_user } from './records'

/**
 * Points, gifts and charity belong to a Quorvel account: whoever has none is shown how to bind one. Answers whether the
 * user can go on from where he tapped.
 */
export async function isBound(): Promise<boolean> {
  if (useRoot().kvt_user.kvtUsername)
    return true
  const isHere = fromHere()
  try {
    const { kvtUsername } = await whileLoading('请稍候...', get_kvt_user())
    if (!await isHere())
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

export const whenBound = (open: () => unknown) => async () => await isBound() && open()
