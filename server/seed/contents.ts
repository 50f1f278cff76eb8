import type { SceneName } from '../pictures/scenes'
import { FORMAT } from '@/wire/formats'
import { createScenePictureName } from '../pictures/defaultPicture'
import { emoticonItems } from '../world/emoticons'

/** The content of a seeded message: a text, or another format as JSON */
export type Content = string | { format: number, content: string }

const createContent = (format: number, content: object): Content => ({ format, content: JSON.stringify(content) })

export function createPhotoMessageContent(scene: SceneName, seed: number): Content {
  const name = createScenePictureName(scene, seed)
  return createContent(FORMAT.picture, { bucket: 'chat-space', image: name, thumb: name, ow: 960, oh: 720, tw: 480, th: 360 })
}

export function createStickerMessageContent(name: string): Content {
  const { id, emoticonId, type } = emoticonItems.all().find(item => item.name === name)!
  return createContent(FORMAT.emoticon, { id: emoticonId, itemId: id, name, type })
}

export const createPlaceMessageContent = (name: string, address: string, latitude: number, longitude: number): Content =>
  createContent(FORMAT.place, { name, address, latitude, longitude, image: '' })

export const createContactMessageContent = (id: number, name: string): Content => createContent(FORMAT.person, { id, name })

export const createLinkMessageContent = (title: string, url: string): Content => createContent(FORMAT.link, { title, url })
