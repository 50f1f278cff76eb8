import type { LoadedOptions } from '@/frame/loaded'
import type { ImRoomForeshow } from '@/wire/liveHall'
import { getForeshows } from '@/api/liveHall'
import { followChanges } from '@/features/foreshows/reminders'
import { useLoaded } from '@/frame/loaded'

/** What somebody has announced. Reminders in the calendar follow what has changed. */
export const useForeshows = (uid: number, options?: LoadedOptions<ImRoomForeshow[]>) => useLoaded(async () => {
  const { data: { content } } = await getForeshows(uid)
  followChanges(uid, content).catch(error => console.debug('reminders', error))
  return content
}, options)
