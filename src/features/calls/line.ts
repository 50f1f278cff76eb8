import { toast } from '@/frame/overlays'
import { useUser } from '@/store/user'

/** One call or meeting at a time; whoever tries a second one reads why it doesn't begin. */
export function isLineFree(): boolean {
  const { onLine } = useUser()
  if (onLine)
    toast('您正在通话中')
  return !onLine
}
