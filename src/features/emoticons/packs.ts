import type { Id } from '@/common/ids'
import type { EmoticonPackage } from '@/wire/account'
import { emoticon, emoticonAdd } from '@/api/emoticon'
import { emptyPacks, insertEmoticonItem, subscribeToemoticon } from '@/data/emoticons'
import { database } from '@/db/session'

async function fetchPictures(id: Id, db = database()): Promise<void> {
  await insertEmoticonItem((await emoticon(id)).data, db)
}

/** Packs that came without their pictures get them, as soon as the server can be asked. */
export async function completePacks(): Promise<void> {
  const db = database()
  for (const id of await emptyPacks(db))
    await fetchPictures(id, db)
}

/** Adds a pack of the shop to those that the chats offer. */
export async function subscribe(pack: EmoticonPackage): Promise<void> {
  const db = database()
  await emoticonAdd(pack.id)
  await subscribeToemoticon(pack, db)
  // The pack is the user's now; pictures that don't come are fetched when the chats want them.
  await fetchPictures(pack.id, db).catch(error => console.debug('emoticons', error))
}
