import { EMOTICON_CHARACTERS } from '../pictures/emoticons'
import { emoticonItems, emoticons, emoticonSubscriptions } from '../world/emoticons'
import { MAIN_USERS } from './people'

/** Creates the emoticon packs and installs the first one for the main users. */
export function seedEmoticons(): void {
  EMOTICON_CHARACTERS.forEach(({ name, description, moods }, figure) => {
    const { id: emoticonId } = emoticons.add({ name, description, type: 0, state: 1 })
    moods.forEach((mood, at) => emoticonItems.add({ emoticonId, name: mood.name, type: 0, drawing: [figure, at] }))
  })
  MAIN_USERS.forEach((_, at) => emoticonSubscriptions.add({ uid: at + 1, emoticonId: 1 }))
}
