import { isUnanswered, NO_CONNECTION } from '@/api/client'
import { serverNow } from '@/common/time/serverTime'
import { confirm, hint_text } from '@/frame/overlays'
import { useUser } from '@/store/user'

/** What somebody has published, as a list of the server tells it */
export interface Published {
  text: string
  /** Where the server tells it */
  createTime?: number
}

interface Try extends Required<Published> {
  /** All of it, with its pictures */
  content: string
}

/** The last try in each place that got no answer: it may have arrived. */
const unanswered = new Map<string, Try>()
/** Servers tell whole seconds. */
const ROOM_MS = 2000

async function findAmong(own: () => Promise<Published[]>, { text, createTime }: Try): Promise<Published | undefined> {
  try {
    return (await own()).find(one => one.text.trim() === text.trim() && (one.createTime ?? createTime) > createTime - ROOM_MS)
  }
  catch (error) {
    if (!isUnanswered(error))
      return undefined
    hint_text(NO_CONNECTION)
    throw error
  }
}

/**
 * Publishes what somebody has written. When the answer got lost it may stand there all the same, and changed and sent
 * again it would stand there twice: the next try in the same `place` looks first among the user's `own` latest ones, and
 * asks him whether he wants a second one.
 */
export async function publishOnce<Content extends object>(place: string, { text, ...others }: Content & { text: string }, own: () => Promise<Published[]>, send: () => Promise<unknown>): Promise<void> {
  const key = `${useUser().user?.id} ${place}`
  const current = { text, content: JSON.stringify([text, others]), createTime: serverNow() }
  const earlier = unanswered.get(key)
  if (earlier) {
    const arrived = await findAmong(own, earlier)
    unanswered.delete(key)
    const isWanted = () => confirm('刚才的内容已经发布，要再发布一条吗？', { confirmText: '再发一条', cancelText: '不用了', firm: true })
    // An equal one without a date may be older; the number of the request tells then.
    if (arrived && (earlier.content === current.content ? arrived.createTime : !await isWanted()))
      return
  }
  try {
    await send()
  }
  catch (error) {
    if (isUnanswered(error))
      unanswered.set(key, current)
    throw error
  }
}
