import type { SceneName } from '../pictures/scenes'
import { FORMAT } from '@/wire/formats'
import { drawnPicture } from '../pictures/drawn'
import { emoticonItems } from '../world/emoticons'

/** What a message of the first world holds: a text, or something that is written as JSON */
export type Content = string | { format: number, content: string }

const made = (format: number, content: object): Content => ({ format, content: JSON.stringify(content) })

export function photo(scene: SceneName, seed: number): Content {
  const name = drawnPicture(scene, seed)
  return made(FORMAT.picture, { bucket: 'chat-space', image: name, thumb: name, ow: 960, oh: 720, tw: 480, th: 360 })
}

export function sticker(name: string): Content {
  const { id, emoticonId, type } = emoticonItems.all().find(item => item.name === name)!
  return made(FORMAT.emoticon, { id: emoticonId, itemId: id, name, type })
}

export const place = (name: string, address: string, latitude: number, longitude: number): Content =>
  made(FORMAT.place, { name, address, latitude, longitude, image: '' })

export const card = (id: number, name: string): Content => made(FORMAT.person, { id, name })

export const link = (title: string, url: string): Content => made(FORMAT.link, { title, url })
