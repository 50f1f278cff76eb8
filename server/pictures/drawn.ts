import { emoticonItems, emoticonItemsOf } from '../world/emoticons'
import { membersOf } from '../world/groups'
import { users } from '../world/people'
import { drawEmoticon, FIGURES } from './emoticons'
import { drawFigure, drawGroup, drawPortrait } from './portraits'

function emoticonOf(item: number): string | undefined {
  const drawing = emoticonItems.get(item)?.drawing
  return drawing && drawEmoticon(FIGURES[drawing[0]], drawing[1])
}

const sitter = (uid: number) => ({ seed: users.get(uid)?.portrait ?? uid, gender: users.get(uid)?.gender ?? 1 })

/** What stands where nobody has sent a picture, by the bucket and the id in it */
const drawings: Record<string, (id: number) => string | undefined> = {
  'user-icon': (id) => {
    const user = users.get(id)
    return user?.portrait ? drawPortrait(user.portrait, user.gender) : drawFigure()
  },
  'group-icon': id => drawGroup(membersOf(id).slice(0, 9).map(({ uid }) => sitter(uid))),
  'emoticon-item': emoticonOf,
  'emoticon-logo': id => emoticonOf(emoticonItemsOf(id).at(0)?.id ?? 0),
}

export const drawn = (bucket: string, name: string) => drawings[bucket]?.(Number(name))
