import { FIGURES } from '../pictures/emoticons'
import { emoticonItems, emoticons, emoticonSubscriptions } from '../world/emoticons'
import { FOUNDERS } from './people'

/** One pack that everybody has, and others that the shop offers */
export function seedEmoticons(): void {
  FIGURES.forEach(({ name, description, moods }, figure) => {
    const { id: emoticonId } = emoticons.add({ name, description, type: 0, state: 1 })
    moods.forEach((mood, at) => emoticonItems.add({ emoticonId, name: mood.name, type: 0, drawing: [figure, at] }))
  })
  FOUNDERS.forEach((_, at) => emoticonSubscriptions.add({ uid: at + 1, emoticonId: 1 }))
}
