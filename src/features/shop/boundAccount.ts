import { fromHere } from '@/frame/fromHere'
import { jump_url } from '@/frame/navigation'
import { get_kvt_user } from '@/session/records'

/** Points belong to a Quorvel account: whoever has none is shown how to bind one. */
export async function hasAccount(): Promise<boolean> {
  const isHere = fromHere()
  const { kvtUsername } = await get_kvt_user()
  if (!kvtUsername && await isHere())
    jump_url('/pages/welfare/kvt_user_box')
  return !!kvtUsername
}
