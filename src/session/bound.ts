import { jump_url } from '@/frame/navigation'
import { useRoot } from '@/store/root'

/** Points, gifts and charity belong to a Quorvel account: whoever has none is shown how to bind one. */
export const whenBound = (open: () => unknown) => () => useRoot().kvt_user.kvtUsername ? open() : jump_url('/pages/welfare/kvt_user_box')
