import type { EmoticonItemRow, EmoticonRow } from '@/data/types'
import { emoticonItemNet, emoticonNet } from '@/data/emoticons'

export type EmoticonPackItem = EmoticonItemRow
export type EmoticonPack = EmoticonRow & { list: EmoticonPackItem[] }

/** Creates the content of a message with a picture from an emoticon pack. */
export const createEmoticonContent = ({ id: itemId, emoticonId: id, name, type }: EmoticonPackItem): string => JSON.stringify({ id, itemId, name, type })

export async function findEmoticonPacks(): Promise<EmoticonPack[]> {
  const packs = await emoticonNet()
  return Promise.all(packs.map(async pack => ({ ...pack, list: await emoticonItemNet(pack.id) })))
}
