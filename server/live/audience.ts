import type { House } from './house'
import type { AudienceNews } from '@/wire/live'
import type { ACTION } from '@/wire/packets'
import { channel } from '../channel'
import { now } from '../clock'
import { roomOf, visitsOf } from '../world/live'
import { nameOf, users } from '../world/people'
import { isSuperUser } from './entrance'

/** Faces for the room's top bar */
const FACES = 3

/** Who watches, the most generous first */
export function viewersOf({ anchor, people }: House): { uid: number, diamonds: number }[] {
  const given = new Map(visitsOf(roomOf(anchor)?.id ?? 0).map(({ uid, diamonds }) => [uid, diamonds]))
  return [...people.values()]
    .filter(({ uid, isHidden }) => uid !== anchor && !isHidden)
    .map(({ uid }) => ({ uid, diamonds: given.get(uid) ?? 0 }))
    .sort((one, other) => other.diamonds - one.diamonds)
}

export function figuresOf(house: House): Pick<AudienceNews, 'userInfoList' | 'userSeeTotal' | 'total'> {
  const viewers = viewersOf(house)
  return {
    userInfoList: viewers.slice(0, FACES).map(({ uid }) => ({ uid, avatar: '' })),
    userSeeTotal: visitsOf(roomOf(house.anchor)?.id ?? 0).length,
    total: viewers.length,
  }
}

type Action = typeof ACTION[keyof typeof ACTION]

/** Of use at this moment only: nobody hears of it later. */
export function mention(uid: number, action: Action, sender: number, content: object): void {
  channel.mention(uid, { action: String(action), sender: String(sender), receiver: String(uid), content: JSON.stringify(content), timestamp: now() })
}

export function mentionAll({ anchor, people }: House, action: Action, sender: number, content: object): void {
  for (const uid of new Set([anchor, ...people.keys()]))
    mention(uid, action, sender, content)
}

/** Somebody has come or gone. */
export function tellOfViewer(house: House, uid: number, action: typeof ACTION.liveEntered | typeof ACTION.liveLeft): void {
  const name = nameOf(uid)
  const news: AudienceNews = { roomId: house.anchor, username: name, name, grade: users.get(uid)?.imGrade ?? 0, isSuperUser: isSuperUser(uid), ...figuresOf(house) }
  mentionAll(house, action, uid, news)
}
