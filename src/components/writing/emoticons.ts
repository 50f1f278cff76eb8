import type { EmoticonItemRow, EmoticonRow } from '@/data/types'
import { emoticonItemNet, emoticonNet } from '@/data/emoticons'

export type PackItem = EmoticonItemRow
export type Pack = EmoticonRow & { list: PackItem[] }

/** The content of the message that a picture of a pack is */
export const emoticonContent = ({ id: itemId, emoticonId: id, name, type }: PackItem): string => JSON.stringify({ id, itemId, name, type })

/** The packs that the user has subscribed to */
export async function readPacks(): Promise<Pack[]> {
  const packs = await emoticonNet()
  return Promise.all(packs.map(async pack => ({ ...pack, list: await emoticonItemNet(pack.id) })))
}
